/*
 * Draws the longitudes and latitudes of a test as green dots into a hidden picture, and shows a
 * copy of that with a pink dot for one sample. DrawGpsTrack makes the pass over the samples and
 * leaves the bounds as a property of `back`. DrawGpsPosition takes picture and bounds from there,
 * and calls DrawGpsTrack first when the track is hidden or the sizes differ.
 */
#include "app/sequencer/profile/gps_track.h"

#include "app/services/services.h"
#include "shared/channel_keys.h"
#include "shared/test_fields.h"

namespace app {

using namespace platform;
using namespace shared;

namespace {

// Each picture keeps the bounds of its own track: main window and sequencer may show two at once.
constexpr const char* gpsBoundsProperty = "GpsBounds";

class GpsSamples {
 public:
  explicit GpsSamples(int test)
      : test(test),
        longitude(EngineControl->FindCh(test, CH_GPS_LON)),
        latitude(EngineControl->FindCh(test, CH_GPS_LAT)) {}
  bool Exist() const { return TestValue(test, TD_GPS_valid_data) != 0 && longitude >= 0 && latitude >= 0; }
  int Count() const { return EngineControl->testsize(test); }
  QPointF operator[](int sample) const {
    return {EngineControl->DataMatrix(test, sample, longitude), EngineControl->DataMatrix(test, sample, latitude)};
  }

 private:
  int test, longitude, latitude;
};

QRectF ComputeGpsBounds(const GpsSamples& samples) {
  QPolygonF fixes;
  // The first samples are left out when the test is long enough. A place with a 0 in it is not
  // counted, as it would stretch the bounds to the equator or the zero meridian.
  for (int i = samples.Count() > 2 * samplesBeforeStart ? samplesBeforeStart : 0; i < samples.Count(); ++i) {
    if (const QPointF at = samples[i]; at.x() != 0 && at.y() != 0) fixes << at;
  }
  return fixes.boundingRect();
}

QPointF GpsPixel(QPointF place, const QRectF& bounds, const QWidget* picture) {
  constexpr double margin = 5;
  // The range gets 3 % of room, and the 0.001 keeps a vehicle at rest from dividing by 0. Latitude
  // is turned round below, since pixels count downwards.
  const auto part = [](double offset, double range) { return offset / std::max(range * 1.03, 0.001); };
  return {margin + part(place.x() - bounds.left(), bounds.width()) * (picture->width() - 2 * margin),
          margin + (1 - part(place.y() - bounds.top(), bounds.height())) * (picture->height() - 2 * margin)};
}

void CopyGpsBackground(PictureBox* track, PictureBox* back) {
  track->Painter().drawPixmap(0, 0, back->Image());
}

}  // namespace

void DrawGpsTrack(int test, PictureBox* track, PictureBox* back) {
  const GpsSamples samples(test);
  track->setVisible(samples.Exist());
  if (!samples.Exist()) return;
  const QRectF bounds = ComputeGpsBounds(samples);
  back->setProperty(gpsBoundsProperty, bounds);
  back->resize(track->size());
  BackColour(back, 0);
  back->Clear();
  {
    QPainter painter = back->Painter();
    painter.setPen(QPen(Qt::green, 2));
    QPointF last(-1, -1);  // a long track has many samples to a pixel
    for (int i = 0; i < samples.Count(); ++i) {
      const QPointF at = samples[i], pixel = GpsPixel(at, bounds, track);
      // `last` moves only with a dot drawn, so slow movement adds up until it makes a pixel.
      if (!at.isNull() && (pixel - last).manhattanLength() >= 1) painter.drawPoint(last = pixel);
    }
  }
  CopyGpsBackground(track, back);
}

void DrawGpsPosition(PictureBox* track, PictureBox* back, int test, int sample) {
  const GpsSamples samples(test);
  if (!samples.Exist()) return;
  if (track->isHidden() || back->size() != track->size()) DrawGpsTrack(test, track, back);
  const QRectF bounds = back->property(gpsBoundsProperty).toRectF();
  // A track without width or height has empty bounds and gets no marker.
  if (bounds.isEmpty()) return;
  // The fresh copy wipes out the dot of the position before.
  CopyGpsBackground(track, back);
  constexpr int pink = 0xFF80FF;
  QPainter painter = track->Painter();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Colour(pink));
  painter.setBrush(Colour(pink));
  painter.drawEllipse(GpsPixel(samples[sample], bounds, track), 4, 4);
}

}  // namespace app
