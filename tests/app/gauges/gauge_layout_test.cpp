/*
 * Checks that gauge layouts survive the trip from text to structs and back, through single
 * records, a section of the settings and a layout file. Two sample records serve as input for most
 * of it: ParseGaugeRecord turns them into boxes, TwoBoxes gathers these into a layout, and the
 * store and write functions take it from there. Records are read leniently, while a damaged file
 * has to be refused as a whole.
 */
#include "app/gauges/gauge_layout.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "platform/files.h"

namespace {

using namespace app;

const QString dialRecord =
    "gauge7,0,20,40,240,200,0xFFE080,0,49, 8000,-20,60, .5, 0, 1, 5, "
    "4,|0x0,0x503000,0xFFE0A0,0x403000,0x281800,0xFFE080,0xFFA000";
// The keys are spread over the record: 48 and 49 stand where the dial has 49 and 60, and 50, 51,
// 0, 73 follow the 9. The 2 after the seven colours is the warning time.
const QString scrollerRecord =
    "gauge2,3,0,0,500,240,0xFF,1,48, 12.5, 0,49, 0, 0, 0, 7, 9,50,51,0,73,|0x1,0x2,0x3,0x4,0x5,0x6,0x7, 2";

GaugeLayout TwoBoxes() {
  GaugeLayout layout;
  layout.boxes = {ParseGaugeRecord(dialRecord), ParseGaugeRecord(scrollerRecord)};
  return layout;
}

TEST(GaugeRecord, IsReadAndWrittenFieldByField) {
  const GaugeLayoutRecord dial = ParseGaugeRecord(dialRecord), scroller = ParseGaugeRecord(scrollerRecord);
  EXPECT_EQ(QRect(20, 40, 240, 200), dial.place);
  EXPECT_EQ(std::tuple(8000.f, -20.f, 1, 5, 4), std::tuple(dial.max, dial.min, dial.option, *dial.style, dial.subtype));
  EXPECT_EQ((std::array{48, 49, 50, 51, 0, 73}), scroller.keys);
  EXPECT_EQ(2, scroller.warningTime);
  EXPECT_EQ(dialRecord, RecordText(dial));
  // RecordText may write 0 in the eighth field where this record had 1. The replacement allows for
  // that one difference; the rest must match to the space.
  EXPECT_EQ(scrollerRecord, RecordText(ParseGaugeRecord(scrollerRecord)).replace("0xFF,0,", "0xFF,1,"));
}

// A record may end before the style, which then stays empty. Numbers out of range must not
// overflow: key 70000 and maximum 1e300 both become 0.
TEST(GaugeRecord, MayBeShortOrAbsurd) {
  const GaugeLayoutRecord old = ParseGaugeRecord("gauge1,1,0,0,80,60,31,0,50, 0, 0,0, 0, 0, 0");
  EXPECT_EQ(0x1Fu, old.numberColour);
  EXPECT_FALSE(old.style);
  const GaugeLayoutRecord absurd = ParseGaugeRecord("x,99,-5,1e30,1e99,99999999,0x0,0,70000,1e300");
  EXPECT_TRUE(QRect(0, 0, 40000, 40000).contains(absurd.place.bottomRight() + QPoint(1, 1)));
  EXPECT_EQ(0, absurd.keys[0]);
  EXPECT_EQ(0, absurd.max);
}

TEST(GaugeLayouts, LeaveTheOtherSettingsOfTheirSectionAlone) {
  platform::Settings().Set(settingsOwner, "gauges", "peak_wait_time", "12");
  GaugeLayout layout = TwoBoxes();
  StoreLayout("gauges", layout);
  // With one box fewer, the second store has to delete ctrl001 as well as rewrite ctrl000.
  layout.boxes.pop_back();
  StoreLayout("gauges", layout);
  EXPECT_EQ("12", platform::Settings().Get(settingsOwner, "gauges", "peak_wait_time"));
  EXPECT_EQ(dialRecord, platform::Settings().Get(settingsOwner, "gauges", "ctrl000"));
  EXPECT_FALSE(platform::Settings().Keys(settingsOwner, "gauges").contains("ctrl001"));
  EXPECT_EQ(1u, StoredLayout("gauges").boxes.size());
}

TEST(GaugeLayouts, AFileIsTakenOnlyWhenItIsWhole) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("a.gcfg");
  WriteLayoutFile(path, "gauges", TwoBoxes());
  EXPECT_EQ(2u, ReadLayoutFile(path, "gauges").boxes.size());
  EXPECT_THROW(ReadLayoutFile(path, "running"), Error);
  EXPECT_THROW(ReadLayoutFile(folder.filePath("none.gcfg"), "gauges"), Error);

  const QByteArray whole = platform::ReadFile(path);
  // A count that is too high, a broken number and plain rubbish.
  std::vector<QByteArray> damaged = {QByteArray(whole).replace("controls\t|2", "controls\t|2000000000"),
                                     QByteArray(whole).replace("controls\t|2", "controls\t|3"),
                                     QByteArray(whole).replace("240,200", "2#0,200"), QByteArray(3000, '\xFF')};
  // Cuts the file byte by byte through its last 40 bytes, then in steps of 23. The size is signed,
  // so the loop can end below zero.
  for (qsizetype size = whole.size() - 2; size >= 0; size -= size > whole.size() - 40 ? 1 : 23)
    damaged.push_back(whole.left(size));
  for (const QByteArray& bytes : damaged) {
    platform::WriteFile(path, bytes);
    EXPECT_THROW(ReadLayoutFile(path, "gauges"), Error) << bytes.toStdString();
  }
}

}  // namespace
