/*
 * Owns the tests and the parts that deal with the unit, and turns the host's test numbers into
 * tests. Stored tests lie in a list, newest first, beside one live and one simulation test that
 * last as long as the engine. A run begins with AddTest and its channels; Process with a negative
 * position then fills its start from the live test and takes over the state of the live
 * calculators, and later positions are calculated one by one. Live channels also record whether
 * some stored test has the same key, which is refreshed when channels or tests go.
 */
#include "engine/engine.h"

#include "engine/data/channel_table.h"
#include "engine/data/dyno_test.h"
#include "engine/link/daq_link.h"
#include "engine/link/elm_server.h"
#include "engine/link/simulation_replay.h"
#include "engine/link/unit_param_store.h"
#include "engine/link/unit_transport.h"
#include "engine/trace.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

namespace engine {

using namespace shared;

Engine::Engine() {
  // The tests come first, so that Live() and Simulation() can be used once the parts below are
  // built with this engine.
  live = std::make_unique<DynoTest>(*this, DynoTest::Live);
  simulation = std::make_unique<DynoTest>(*this, DynoTest::Simulation);
  parameters = std::make_unique<UnitParamStore>(*this);
  transport = std::make_unique<UnitTransport>(*this);
  link = std::make_unique<DaqLink>(*this);
  replay = std::make_unique<SimulationReplay>(*this);
  elmServer = std::make_unique<ElmServer>(*this);
  LoadDefaultChannels(*live);
}

Engine::~Engine() {
  // Members are destroyed only after this body, so the port closes while the link and the tests
  // still exist.
  transport->PortClose();
}

DynoTest* Engine::Test(int number) const {
  // With 3 stored tests, 7 becomes 2. With none, 0 becomes -1 and so leads to the live test.
  number = std::min(number, static_cast<int>(stored.size()) - 1);
  if (number >= 0) return stored[number].get();
  if (number == TEST_GRD) return live.get();
  return number == TEST_SIMULATION ? simulation.get() : nullptr;
}

void Engine::AddTest(int32_t length) {
  if (length == 0) length = static_cast<int32_t>(link->RecCtrl(CTRL_Max_Test_Length));
  auto test = std::make_unique<DynoTest>(*this);
  test->TestSize(length);
  test->header.qvx_device = static_cast<int16_t>(link->RecCtrl(CTRL_qvx_device));
  test->TakeSwitches();
  // Every older test moves up by one number, but stays at its address, since the list holds
  // pointers.
  stored.insert(stored.begin(), std::move(test));
  options.TestSelCUR = 0;
  qCDebug(trace, "AddTest");
  Q_EMIT RedrawNeeded();
}

void Engine::RemoveTest(int number) {
  if (number == -1) {
    stored.clear();
  } else if (number >= 0 && number < static_cast<int>(stored.size())) {
    // Destroys the test, so pointers to it end here, and the tests behind it move down by one
    // number.
    stored.erase(stored.begin() + number);
    options.TestSelCUR = 0;
  }
  Q_EMIT RedrawNeeded();
  RefreshAvailability();
}

int Engine::AddCh(int testNumber, int key, int32_t count) {
  DynoTest* test = Test(testNumber);
  if (!test || key < 0 || key > 255) return -1;
  if (count == 0) count = test->header.testsize;
  if (count == 0) return -1;
  // Has to be asked before AddCh, after which the key would be found in either case. A channel
  // that was there already keeps its attributes.
  const bool isNew = test->FindCh(key) < 0;
  const int index = test->AddCh(key, count);
  if (isNew && test != live.get()) test->CopyLiveAttributes(key);
  if (ChannelSeries* channel = live->ChannelOf(key)) RefreshAvailability(*channel);
  return index;
}

void Engine::RemoveCh(int testNumber, int channelIndex) {
  if (DynoTest* test = Test(testNumber)) test->RemoveCh(channelIndex);
  RefreshAvailability();
}

void Engine::RefreshAvailability() {
  for (const auto& channel : live->channels) RefreshAvailability(*channel);
}

void Engine::RefreshAvailability(ChannelSeries& channel) {
  // A channel marked AVAIL_HW or higher keeps its mark; only the lower states depend on the stored
  // tests.
  if (channel.available >= AVAIL_HW) return;
  const bool isStored = std::ranges::any_of(stored, [&](const auto& test) { return test->FindCh(channel.key) >= 0; });
  channel.available = isStored ? AVAIL_SW : AVAIL_NONE;
}

void Engine::Process(int testNumber, int32_t position) {
  DynoTest* test = Test(testNumber);
  if (!test) return;
  if (test == live.get()) {
    // With a ring of 50, position 53 becomes 3, while -1 stays -1, because a remainder keeps the
    // sign of the dividend.
    position %= ChannelSeries::ringSize;
    if (position < 0) {
      for (const auto& channel : live->channels) {
        channel->Clear();
        channel->position = 0;
        channel->lastFilteredPosition = -1;  // no sample yet
      }
    }
    live->Process(position < 0 ? PROC_INIT : position, HPC_ALL);
    return;
  }
  if (position >= 0) return test->Process(position, HPC_ALL);

  // The run goes on from the last second before it, samples and filters alike.
  qCDebug(trace, "Copy pre-count");
  // CopySamples skips the steps of a channel that already stands at the ring's length.
  for (const auto& channel : test->channels) channel->position = 0;  // it may have waited, and was filled before that
  // `posRecord` is where the live test writes next, so in a full ring the oldest sample lies there
  // and the copy runs from oldest to newest.
  test->CopySamples(*live, live->posRecord);
  for (const auto& channel : test->channels) {
    const ChannelSeries* from = live->ChannelOf(channel->key);
    // Where the live channel has had no sample, there is nothing to go on from, so the copy gets
    // the same mark.
    if (from && from->lastFilteredPosition < 0) channel->lastFilteredPosition = -1;
  }
  // Comes before ContinueFrom, since starting anew afterwards would undo what the calculators take
  // over.
  test->Process(PROC_INIT, HPC_ALL);
  // The header's number is limited to the calculators there are: 9 gives 5, and a negative number
  // gives none.
  const int rollers = std::clamp<int>(test->header.rollers, 0, static_cast<int>(test->calculators.size()));
  for (int i = 0; i < rollers; ++i) test->calculators[i].ContinueFrom(live->calculators[i]);
}

void Engine::LiveChannelInfo(int channelIndex, int item, const QVariant& value) {
  if (channelIndex < 0 || live->channels.empty()) return;
  const auto exists = [&] { return channelIndex < static_cast<int>(live->channels.size()); };
  // New channels take the keys after the last one. With 3 channels, the last of key 40, index 5
  // adds keys 41 to 43. When the keys run out at 255 before the index exists, nothing is set.
  for (int key = live->channels.back()->key + 1; !exists() && key < 256; ++key) live->AddCh(key, 0);
  if (!exists()) return;

  // The same channel may have another index in a stored test, so the tests below are searched by
  // key.
  const int key = live->channels[channelIndex]->key;
  live->ChannelInfo(channelIndex, item, value);
  // Its unit, with scale and offset, is each test's own: the channel may measure something else by now.
  if (item != ch_visible && item != ch_hide && item != ch_color) return;
  for (const auto& test : stored) {
    if (ChannelSeries* same = test->ChannelOf(key)) same->Info(item, value);
  }
}

void Engine::Tick() {
  link->Tick();
}

}  // namespace engine
