// The members of the control by their dispatch ids.
#include <QPainter>
#include <functional>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "engine/control/qview41.h"
#include "engine/data/variant_number.h"
#include "platform/controls.h"

namespace engine {

namespace {

using Function = std::function<QVariant(QVView41&, const QVariantList&)>;

struct Member {
  int id;
  const char* name;
  Function get, put;  // a method has only the first
};

template <class T>
T Argument(const QVariantList& arguments, size_t index) {
  const QVariant value = arguments.value(static_cast<qsizetype>(index));
  if constexpr (std::is_same_v<T, QVariant>) {
    return value;
  } else if constexpr (std::is_same_v<T, float>) {
    return RealOf(value);
  } else if constexpr (std::is_integral_v<T>) {
    return static_cast<T>(WholeOf(value));
  } else if constexpr (std::is_pointer_v<T>) {
    // A host passes a window, a painter or an address as it has it: typed, untyped or as a number.
    const bool isPointer = value.metaType().flags().testFlag(QMetaType::IsPointer);
    return static_cast<T>(isPointer ? *static_cast<void* const*>(value.constData())
                                    : reinterpret_cast<void*>(value.toULongLong()));
  } else {
    return value.value<T>();
  }
}

template <class T>
QVariant Result(T value) {
  if constexpr (std::is_pointer_v<T>) {
    return QVariant::fromValue(const_cast<void*>(static_cast<const void*>(value)));
  } else if constexpr (std::is_same_v<T, intptr_t>) {
    return QVariant(static_cast<qlonglong>(value));
  } else {
    return QVariant(value);
  }
}

template <class Pointer, class R, class... A, size_t... I>
Function Call(Pointer member, std::index_sequence<I...>) {
  return [member](QVView41& control, const QVariantList& arguments) -> QVariant {
    if constexpr (std::is_void_v<R>) {
      (control.*member)(Argument<std::decay_t<A>>(arguments, I)...);
      return {};
    } else {
      return Result((control.*member)(Argument<std::decay_t<A>>(arguments, I)...));
    }
  };
}

// Of a property's two overloads the first takes the one that reads, the second the one that writes.
template <class R, class... A>
Function Get(R (QVView41::*member)(A...) const) {
  return Call<decltype(member), R, A...>(member, std::index_sequence_for<A...>());
}
template <class... A>
Function Put(void (QVView41::*member)(A...)) {
  return Call<decltype(member), void, A...>(member, std::index_sequence_for<A...>());
}
template <class R, class... A>
Function Method(R (QVView41::*member)(A...)) {
  return Call<decltype(member), R, A...>(member, std::index_sequence_for<A...>());
}
template <class R, class... A>
Function Method(R (QVView41::*member)(A...) const) {
  return Get(member);
}

#define PROPERTY(id, name) \
  { id, #name, Get(&QVView41::name), Put(&QVView41::name) }
#define METHOD(id, name)                   \
  {                                        \
    id, #name, Method(&QVView41::name), {} \
  }

const Member members[] = {
    PROPERTY(1, Xname),
    PROPERTY(2, TestCount),
    PROPERTY(3, curPos),
    PROPERTY(4, curValueX),
    PROPERTY(5, curValueY),
    PROPERTY(6, AddLoadCell),
    PROPERTY(7, AutoScale),
    PROPERTY(8, RollerFilter),
    PROPERTY(9, LPfilter),
    PROPERTY(10, HFfilter),
    PROPERTY(11, LabelType),
    PROPERTY(12, running),
    PROPERTY(13, Mode),
    PROPERTY(14, avRPMini),
    PROPERTY(15, avRPMend),
    PROPERTY(16, zoomX),
    PROPERTY(17, scrollX),
    PROPERTY(18, ScrollY),
    PROPERTY(19, EnableAverageHP),
    PROPERTY(20, avTimeIni),
    PROPERTY(21, avTimeEnd),
    PROPERTY(22, CharSet),
    PROPERTY(23, TestSelCUR),
    PROPERTY(24, TestComparison),
    PROPERTY(25, TestSelCUR2),
    PROPERTY(26, RemoteHost),
    PROPERTY(27, TCPport),
    PROPERTY(28, AlgorithmCompatib),
    PROPERTY(29, SimulationTime),
    PROPERTY(30, SimulationInterval),
    PROPERTY(31, SimulationPosition),
    PROPERTY(32, offsetY),
    PROPERTY(33, GroupChannelColors),
    PROPERTY(34, ShowInternalChannels),
    PROPERTY(35, BlockScroll),
    PROPERTY(36, ChGroupFilter1),
    PROPERTY(37, ChGroupFilter2),
    PROPERTY(38, BlockTracking),
    PROPERTY(39, OBDinterpolation),
    PROPERTY(40, SelCh),
    PROPERTY(41, SelKey),
    {42, "PortInput", Method<int>(&QVView41::PortInput), Put(&QVView41::PortInput)},
    PROPERTY(43, Connected),
    PROPERTY(44, HideNegative),
    PROPERTY(45, AddLosses),
    PROPERTY(46, AddStaticLosses),
    PROPERTY(47, GlitchFilter),
    PROPERTY(48, ScalesQueue),
    METHOD(49, GetCommsString),
    METHOD(50, RemoveCh),
    METHOD(51, AddCh),
    METHOD(52, RemoveTest),
    METHOD(53, AddTest),
    METHOD(54, Save),
    METHOD(55, Load),
    METHOD(56, HPcalculate),
    METHOD(57, FindCh),
    METHOD(58, ScaleAdjust),
    METHOD(59, Render),
    METHOD(60, SetViewOptions),
    METHOD(61, Process),
    METHOD(62, FormulaOutput),
    METHOD(63, Evaluate),
    METHOD(64, FindGch),
    METHOD(65, PortOpen),
    METHOD(66, PortClose),
    METHOD(67, PortOutput),
    METHOD(68, EnumIPs),
    METHOD(69, Broadcast),
    METHOD(70, ReadCmdBuffer),
    METHOD(71, SubClass),
    METHOD(72, GetConfigName),
    METHOD(73, WebServer),
    METHOD(74, SetChPeekAddr),
    METHOD(75, GetChPeekAddr),
    METHOD(76, EnquiryConfigData),
    METHOD(77, SendEthernetConfig),
    METHOD(78, RecycleBin),
    METHOD(79, SetCanData),
    METHOD(80, GetCANdata),
    METHOD(81, SendCommand),
    METHOD(82, ReadCommand),
    METHOD(83, SetConfig),
    METHOD(84, ReadConfig),
    METHOD(85, GetHisto),
    METHOD(86, GetHistoV),
    METHOD(87, GetChType),
    METHOD(88, GetTimer),
    METHOD(89, GetScaleX),
    METHOD(90, InetGetFile),
    PROPERTY(91, ox),
    PROPERTY(92, Xratio),
    PROPERTY(93, testsize),
    PROPERTY(94, Info),
    PROPERTY(95, Gch),
    PROPERTY(96, GchKey),
    PROPERTY(97, DataMatrix),
    PROPERTY(98, DataMatrixF),
    PROPERTY(99, ScaleInfo),
    PROPERTY(100, VoltageArray),
    PROPERTY(101, ValueArray),
    PROPERTY(102, Constant),
    PROPERTY(103, LossesRpmArray),
    PROPERTY(104, LossesValueArray),
    PROPERTY(105, ChValue),
    PROPERTY(106, ChRaw),
    PROPERTY(107, RecCtrl),
    PROPERTY(108, Test),
    PROPERTY(109, ChTimeout),
    PROPERTY(110, Map),
    PROPERTY(111, PID),
    PROPERTY(-501, BackColor),
    PROPERTY(-512, Font),
    PROPERTY(-513, ForeColor),
    METHOD(-550, Refresh),
};

QVariant Invoke(QVView41& control, int id, platform::Access access, const QVariantList& arguments) {
  static const auto byId = [] {
    std::unordered_map<int, const Member*> found;
    for (const Member& member : members) found[member.id] = &member;
    return found;
  }();
  const auto found = byId.find(id);
  if (found == byId.end()) throw platform::ControlError{438, QString("There is no member %1.").arg(id)};
  const Member& member = *found->second;
  const Function& function = access == platform::Access::Put ? member.put : member.get;
  if (!function) throw platform::ControlError{383, QString("%1 can not be set.").arg(member.name)};
  return function(control, arguments);
}

const platform::ControlClass<QVView41> registered({"QVView41.QVView41Ctrl.1", "QVView41Lib.QVView41"}, Invoke);

}  // namespace

}  // namespace engine
