/*
 * Gives the program its look through one proxy style over Fusion, which ApplyLooks installs
 * together with the palette and the font. The style holds no data of its own: each call works from
 * the style option, the palette in it and a few properties of the widget, and what it does not
 * handle goes on to Fusion. Sizes, rectangles and drawing depend on each other, since Qt uses the
 * rectangles of subControlRect for mouse hits while drawComplexControl paints from the same ones.
 * Most shapes come from two helpers, Panel for rounded boxes and Mark for a translucent highlight
 * laid over what is already painted.
 */
#include <qdrawutil.h>

#include <QAbstractItemView>
#include <QApplication>
#include <QLabel>
#include <QMenuBar>
#include <QPainter>
#include <QProxyStyle>
#include <QPushButton>
#include <QStatusBar>
#include <QStyleFactory>
#include <QStyleOption>
#include <QToolBar>
#include <QToolButton>

#include "platform/forms/colours.h"
#include "platform/forms/mnemonics.h"

namespace platform {

// The one place that says how a control looks. Colours come from the palette, so that BackColour and ForeColour hold.
class CalmStyle : public QProxyStyle {
 public:
  CalmStyle() : QProxyStyle(QStyleFactory::create("Fusion")) {}

  using QProxyStyle::polish;
  // Qt calls this for a widget before it is first shown. StrongFocus still takes focus by Tab and
  // click, just not by the wheel. A focus policy set after this point is not corrected.
  void polish(QWidget* widget) override {
    QProxyStyle::polish(widget);
    // The page is scrolled while somebody types.
    if (widget->focusPolicy() == Qt::WheelFocus) widget->setFocusPolicy(Qt::StrongFocus);
    KeepMnemonics(widget);
  }

  int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
    switch (metric) {
      case PM_LayoutLeftMargin:
      case PM_LayoutRightMargin:
      case PM_LayoutTopMargin:
      case PM_LayoutBottomMargin:
        // Without a widget, or for a container inside a window, the margin is the smaller one.
        return widget && widget->isWindow() ? 12 : 10;
      case PM_LayoutHorizontalSpacing:
        return 8;
      case PM_LayoutVerticalSpacing:
        return 7;
      case PM_ToolBarItemSpacing:
        return 2;
      case PM_ToolBarItemMargin:
        return 3;
      case PM_TabBarTabHSpace:
        return 26;
      case PM_TabBarTabVSpace:
        return 11;
      case PM_TabBarTabShiftVertical:
        // With no shift and no overlap a selected tab has the same rectangle as its neighbours, so
        // the flat fill in drawControl cannot cover part of them.
        return 0;
      case PM_TabBarTabOverlap:
        return 0;
      case PM_ScrollBarExtent:
        // drawComplexControl takes 3 pixels off each side, so the visible slider is 14 - 6 = 8
        // pixels thick.
        return 14;
      case PM_ButtonShiftHorizontal:
      case PM_ButtonShiftVertical:
        // A pressed button keeps its caption in place; the darker fill in drawPrimitive shows the
        // press.
        return 0;
      default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
  }

  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* more) const override {
    if (hint == SH_ToolTip_WakeUpDelay) return 500;
    // Lists act at once, many of them on the unit: scrolling past one must not choose in it.
    if (hint == SH_ComboBox_AllowWheelScrolling) return 0;
    // Disabled text is told apart by the grey that ApplyLooks puts into the Disabled group of the
    // palette, so it needs no etching.
    if (hint == SH_EtchDisabledText || hint == SH_DitherDisabledText || hint == SH_DialogButtonBox_ButtonsHaveIcons) {
      return 0;
    }
    return QProxyStyle::styleHint(hint, option, widget, more);
  }

  QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override {
    switch (icon) {
      case SP_MessageBoxInformation:
        return Icon("info");
      case SP_MessageBoxWarning:
        return Icon("warning");
      case SP_MessageBoxCritical:
        return Icon("error");
      case SP_MessageBoxQuestion:
        return Icon("question");
      default:
        return QProxyStyle::standardIcon(icon, option, widget);
    }
  }

  QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& content,
                         const QWidget* widget) const override {
    QSize size = QProxyStyle::sizeFromContents(type, option, content, widget);
    // These are lower bounds and never shrink what Fusion asks for. A caption 40 pixels wide gives
    // a button of at least 78, one of 70 gives at least 90.
    if (type == CT_PushButton) size = size.expandedTo({std::max(78, content.width() + 20), 26});
    if (type == CT_ItemViewItem) size.setHeight(std::max(size.height(), 18));
    if (type == CT_LineEdit || type == CT_ComboBox) size.setHeight(std::max(size.height(), 24));
    return size;
  }

  void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
    const QPalette& palette = option->palette;
    const bool enabled = option->state & State_Enabled, focus = option->state & State_HasFocus;
    // A disabled control gets the plain edge even if its state still carries the focus.
    const QColor edge = focus && enabled ? palette.color(QPalette::Highlight) : palette.color(QPalette::Mid);
    switch (element) {
      case PE_PanelButtonCommand: {
        // The first case that fits decides: disabled, then pressed or checked, then hovered.
        // Pressed comes before hovered because a button held down with the mouse is usually under
        // it as well.
        QColor fill = palette.color(QPalette::Button);
        if (!enabled)
          fill = palette.color(QPalette::Window);
        else if (option->state & (State_Sunken | State_On))
          fill = fill.darker(112);
        else if (option->state & State_MouseOver)
          fill = fill.darker(104);
        const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
        const bool confirms = enabled && button && button->features & QStyleOptionButton::DefaultButton;
        // The order matters, as each layer covers the one before: the opaque panel, the
        // translucent tint of the default button, then the focus line. That line lies one pixel
        // further in, so a focused button has an edge two pixels wide and differs from a default
        // button without focus.
        Panel(painter, option->rect, fill, edge);
        if (confirms) Panel(painter, option->rect, Mark(option, 30), Mark(option, 160));
        if (focus && enabled) Panel(painter, option->rect.adjusted(1, 1, -1, -1), Qt::transparent, edge);
        return;
      }
      case PE_PanelButtonTool:
        ToolButton(option, painter, widget);
        return;
      case PE_PanelLineEdit: {
        const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        const QColor fill = palette.color(enabled ? QPalette::Base : QPalette::Window);
        // A field whose frame is switched off has a line width of 0. It is filled square and
        // without an edge, to fit into whatever surrounds it.
        if (frame && frame->lineWidth > 0) {
          Panel(painter, option->rect, fill, edge);
        } else {
          painter->fillRect(option->rect, fill);
        }
        return;
      }
      case PE_FrameLineEdit:
        Panel(painter, option->rect, Qt::transparent, edge);
        return;
      case PE_Frame:  // square: what scrolls in it would cover round corners
        qDrawPlainRect(painter, option->rect, palette.color(QPalette::Mid));
        return;
      case PE_FrameTabWidget:
        Panel(painter, option->rect, Qt::transparent, palette.color(QPalette::Mid));
        return;
      case PE_FrameFocusRect: {
        const bool isInList = qobject_cast<const QAbstractItemView*>(widget);
        if (isInList && option->state & State_Selected) return;  // which is to be seen already
        // Push buttons are left out because PE_PanelButtonCommand has drawn their focus already.
        // Check boxes, radio buttons and tool buttons get the mark here; other widgets break out
        // to Fusion.
        const bool isButton = qobject_cast<const QAbstractButton*>(widget) && !qobject_cast<const QPushButton*>(widget);
        if (!isInList && !isButton) break;
        // Space acts on these, so their focus shows from the start and not only after a first Tab.
        Panel(painter, option->rect, Mark(option, 30), Mark(option, 160));
        return;
      }
      default:
        break;
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
  }

  void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                   const QWidget* widget) const override {
    const bool isCaption =
        element == CE_PushButtonLabel || element == CE_CheckBoxLabel || element == CE_RadioButtonLabel;
    if (const auto* button = qobject_cast<const QAbstractButton*>(widget); button && isCaption) {
      // The option is const, so the caption is replaced in a copy. The cast holds because Qt
      // passes a QStyleOptionButton for all three caption elements.
      QStyleOptionButton marked = *static_cast<const QStyleOptionButton*>(option);
      marked.text = MarkedCaption(button);
      QProxyStyle::drawControl(element, &marked, painter, widget);
      return;
    }
    if (element == CE_TabBarTabShape) {
      // The line under a selected tab takes its last two pixel rows: for a tab from 0 to 29,
      // bottom() is 29 and the line covers rows 28 and 29. A tab neither selected nor hovered
      // paints nothing and shows the background.
      const bool selected = option->state & State_Selected;
      const QRect tab = option->rect;
      if (selected) {
        painter->fillRect(tab, option->palette.color(QPalette::Base));
        painter->fillRect(QRect(tab.left(), tab.bottom() - 1, tab.width(), 2),
                          option->palette.color(QPalette::Highlight));
      } else if (option->state & State_MouseOver) {
        painter->fillRect(tab, option->palette.color(QPalette::AlternateBase));
      }
      return;
    }
    if (element == CE_ProgressBarGroove) {
      Panel(painter, option->rect, option->palette.color(QPalette::Base), option->palette.color(QPalette::Mid));
      return;
    }
    // A bar whose maximum equals its minimum has no share to show and would divide by zero; it
    // goes on to Fusion. The sums are done in double, so that a wide range cannot overflow an int.
    if (const auto* bar = qstyleoption_cast<const QStyleOptionProgressBar*>(option);
        bar && element == CE_ProgressBarContents && bar->maximum > bar->minimum) {
      // The filled part stays 2 pixels inside the groove. In a bar 204 pixels wide that leaves
      // 200, and a progress of 30 in 0 to 120 fills 200 * 0.25 = 50.
      QRect done = bar->rect.adjusted(2, 2, -2, -2);
      const double share = (double(bar->progress) - bar->minimum) / (double(bar->maximum) - bar->minimum);
      if (bar->state & State_Horizontal) {
        done.setWidth(int(done.width() * share));
      } else {
        // An upright bar fills from below, so its top moves and its bottom stays. With rows 2 to
        // 101 and a quarter done, the top becomes 101 + 1 - 25 = 77, which leaves 25 rows.
        done.setTop(done.bottom() + 1 - int(done.height() * share));
      }
      painter->fillRect(done, Mark(option, 120));
      return;
    }
    if (element == CE_ProgressBarLabel) {
      const auto* bar = static_cast<const QStyleOptionProgressBar*>(option);
      // One text colour serves the done and the open part, since the filling is translucent and
      // stays light behind it.
      painter->setPen(option->palette.color(QPalette::Text));
      painter->drawText(option->rect, Qt::AlignCenter, bar->text);
      return;
    }
    QProxyStyle::drawControl(element, option, painter, widget);
  }

  void drawItemText(QPainter* painter, const QRect& rect, int flags, const QPalette& palette, bool enabled,
                    const QString& text, QPalette::ColorRole role) const override {
    // This call gets no widget, so the label is found through the device that is painted on. A
    // paint device is not a QObject, hence the dynamic_cast. Labels without an Alt key and other
    // widgets pass through unchanged.
    const auto* label = dynamic_cast<const QLabel*>(painter->device());
    const bool isMarked = label && !AltKey(label).isEmpty();
    QProxyStyle::drawItemText(painter, rect, isMarked ? flags | Qt::TextShowMnemonic : flags, palette, enabled,
                              isMarked ? MarkedCaption(label) : text, role);
  }

  // The caption of a frame stands in its upper edge.
  QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                       const QWidget* widget) const override {
    const auto* box = control == CC_GroupBox ? qstyleoption_cast<const QStyleOptionGroupBox*>(option) : nullptr;
    if (control == CC_ScrollBar) return ScrollBarRect(static_cast<const QStyleOptionSlider*>(option), part);
    if (!box) return QProxyStyle::subControlRect(control, option, part, widget);
    // The rectangles all follow from the caption's height. At 16 pixels the frame starts at 8, so
    // its upper edge runs through the middle of the caption, and the contents start at 14. Without
    // a caption the height is 0 and the contents lie one pixel inside the frame.
    const int height = box->text.isEmpty() ? 0 : box->fontMetrics.height();
    // The check box covers 10 to 24 from the left, and the 20 pixels move the caption from 8 to
    // 28, clear of it.
    const int check = box->subControls & SC_GroupBoxCheckBox ? 20 : 0;
    switch (part) {
      case SC_GroupBoxFrame:
        return box->rect.adjusted(0, height / 2, 0, 0);
      case SC_GroupBoxContents:
        return box->rect.adjusted(1, std::max(1, height - 2), -1, -1);
      case SC_GroupBoxCheckBox:
        return {10, (height - 14) / 2, 14, 14};
      default:
        // The 8 extra pixels leave 4 on either side of the centred text, where the edge is
        // interrupted. The text is measured with its mnemonic flag, so that the & takes no width.
        return {8 + check, 0, box->fontMetrics.size(Qt::TextShowMnemonic, box->text).width() + 8, height};
    }
  }

  QRect subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const override {
    const QRect rect = QProxyStyle::subElementRect(element, option, widget);
    const auto* frame = element == SE_LineEditContents ? qstyleoption_cast<const QStyleOptionFrame*>(option) : nullptr;
    // Keeps the text of a framed field off the rounded edge; a field without a frame keeps
    // Fusion's rectangle.
    return frame && frame->lineWidth > 0 ? rect.adjusted(3, 0, -3, 0) : rect;
  }

  void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                          const QWidget* widget) const override {
    const auto* box = control == CC_GroupBox ? qstyleoption_cast<const QStyleOptionGroupBox*>(option) : nullptr;
    if (control == CC_ScrollBar) {
      // Only the painting is narrowed. The slider can still be grabbed over the full thickness of
      // the bar, because Qt tests the mouse against the rectangle before this adjustment.
      const QRect slider = subControlRect(control, option, SC_ScrollBarSlider, widget).adjusted(3, 3, -3, -3);
      const bool active = option->activeSubControls & SC_ScrollBarSlider;
      painter->fillRect(option->rect, option->palette.color(QPalette::Window));
      if (widget && !widget->objectName().isEmpty()) {  // a control of its own: no view shows how far it can go
        Panel(painter, option->rect.adjusted(3, 3, -3, -3), option->palette.color(QPalette::AlternateBase),
              Qt::transparent);
      }
      Panel(painter, slider, option->palette.color(active ? QPalette::Dark : QPalette::Mid), Qt::transparent);
      return;
    }
    if (!box) {
      // The mark is painted first, so that Fusion draws groove and handle on top of it.
      if (control == CC_Slider && option->state & State_HasFocus) {
        Panel(painter, option->rect, Mark(option, 30), Mark(option, 160));
      }
      QProxyStyle::drawComplexControl(control, option, painter, widget);
      return;
    }
    // The frame has to come first. Check box and caption then each clear their stretch of its
    // upper edge with the window colour before they are drawn; the other way round the line would
    // run through them.
    Panel(painter, subControlRect(control, option, SC_GroupBoxFrame, widget), Qt::transparent,
          box->palette.color(QPalette::Mid));
    if (box->subControls & SC_GroupBoxCheckBox) {
      QStyleOptionButton check;
      // Copies the common part of the option, so that checked, disabled and palette carry over to
      // the box. It overwrites the rectangle too, which is why that is set afterwards.
      check.QStyleOption::operator=(*box);
      check.rect = subControlRect(control, option, SC_GroupBoxCheckBox, widget);
      painter->fillRect(check.rect.adjusted(-3, 0, 3, 0), box->palette.color(QPalette::Window));
      drawPrimitive(PE_IndicatorCheckBox, &check, painter, widget);
    }
    if (box->text.isEmpty()) return;
    const QRect label = subControlRect(control, option, SC_GroupBoxLabel, widget);
    painter->fillRect(label, box->palette.color(QPalette::Window));
    drawItemText(painter, label, Qt::AlignCenter | Qt::TextShowMnemonic, box->palette, box->state & State_Enabled,
                 box->text, QPalette::WindowText);
  }

 private:
  // The half pixel puts the line in the middle of its pixels: a box 10 wide from 0 runs from 0.5
  // to 9.5 and its edges fill the first and the last pixel sharply. A transparent colour leaves
  // out the filling or the edge. Painter settings are restored for the caller.
  static void Panel(QPainter* painter, const QRect& rect, const QColor& fill, const QColor& edge) {
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(edge);
    painter->setBrush(fill);
    painter->drawRoundedRect(QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5), 3, 3);
    painter->restore();
  }

  // All of it is groove: the wheel, the keys and a press beside the slider move it.
  static QRect ScrollBarRect(const QStyleOptionSlider* bar, SubControl part) {
    const bool level = bar->orientation == Qt::Horizontal;
    const int length = level ? bar->rect.width() : bar->rect.height();
    // In 64 bits, because the distance between two ints, and the page step times the length, may
    // not fit into 32.
    const int64_t range = int64_t(bar->maximum) - bar->minimum;
    // The slider takes the share of the bar that one page has of the whole: 200 pixels, values 0
    // to 300 and a page of 100 give 100 * 200 / 400 = 50. Long contents would make it too small to
    // grab, so 24 is the least. With nothing to scroll it fills the bar.
    const int slider = range ? std::max(24, int(int64_t(bar->pageStep) * length / (range + bar->pageStep))) : length;
    // The slider's start can move over what it leaves free. In the same example that is 150
    // pixels, so position 150 of 300 gives 75; the slider covers 75 to 125 and the page areas are
    // the rest on either side.
    const int start =
        sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - slider, bar->upsideDown);
    const auto piece = [&](int from, int to) {
      return level ? QRect(from, 0, to - from, bar->rect.height()) : QRect(0, from, bar->rect.width(), to - from);
    };
    switch (part) {
      case SC_ScrollBarGroove:
        return piece(0, length);
      case SC_ScrollBarSlider:
        return piece(start, start + slider);
      case SC_ScrollBarSubPage:
        return piece(0, start);
      case SC_ScrollBarAddPage:
        return piece(start + slider, length);
      default:
        return {};
    }
  }

  // Alpha runs from 0 to 255: 30 is a faint tint, 160 a clear line. The result blends with what
  // lies below, so paint the ground first.
  static QColor Mark(const QStyleOption* option, int alpha) {
    QColor colour = option->palette.color(QPalette::Highlight);
    colour.setAlpha(alpha);
    return colour;
  }

  static void ToolButton(const QStyleOption* option, QPainter* painter, const QWidget* widget) {
    // The first case that fits wins, so a checked button does not change under the mouse. A
    // property that was never set reads as false. Setting one does not repaint the button by
    // itself; whoever does so has to call update(). If no case fits, nothing is drawn and the
    // button lies flat.
    if (widget && widget->property("panel").toBool()) {  // of a status bar
      painter->fillRect(option->rect, option->palette.color(QPalette::AlternateBase));
    } else if (option->state & (State_On | State_Sunken)) {
      Panel(painter, option->rect, Mark(option, 56), Mark(option, 160));
    } else if (widget && widget->property("mixed").toBool()) {
      Panel(painter, option->rect, Mark(option, 18), Mark(option, 90));
    } else if (option->state & State_MouseOver && option->state & State_Enabled) {
      Panel(painter, option->rect, Mark(option, 28), Qt::transparent);
    } else if (qobject_cast<const QToolButton*>(widget) && !(option->state & State_AutoRaise)) {
      const QPalette& palette = option->palette;
      Panel(painter, option->rect, palette.color(QPalette::Button), palette.color(QPalette::Mid));
    }
  }
};

void ApplyLooks(QApplication& application) {
  // The application takes ownership of the style.
  application.setStyle(new CalmStyle);
  QPalette palette;
  // QColor ignores the alpha byte of a QRgb, so these six-digit values are opaque. Setting a role
  // without a group sets it for active, inactive and disabled alike.
  const auto set = [&palette](QPalette::ColorRole role, QRgb colour) { palette.setColor(role, QColor(colour)); };
  set(QPalette::Window, 0xF0F0FF);
  set(QPalette::WindowText, 0x1E2238);
  set(QPalette::Base, 0xFFFFFF);
  set(QPalette::AlternateBase, 0xE3E5F5);
  set(QPalette::Text, 0x1E2238);
  set(QPalette::Button, 0xFBFBFF);
  set(QPalette::ButtonText, 0x1E2238);
  set(QPalette::Light, 0xFFFFFF);
  set(QPalette::Midlight, 0xDADCEE);
  set(QPalette::Mid, 0xB6BAD4);
  set(QPalette::Dark, 0x9296B4);
  set(QPalette::Shadow, 0x6A6E8C);
  set(QPalette::Highlight, 0x2F6FBF);
  set(QPalette::HighlightedText, 0xFFFFFF);
  set(QPalette::Link, 0x2F6FBF);
  set(QPalette::ToolTipBase, 0xFFFFFF);
  set(QPalette::ToolTipText, 0x1E2238);
  set(QPalette::PlaceholderText, 0x62667F);
  // Has to follow the calls above, which would otherwise overwrite the grey of the Disabled group.
  for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) {
    palette.setColor(QPalette::Disabled, role, QColor(0x9296B4));
  }
  application.setPalette(palette);
  QFont font("Arial");
  font.setPointSizeF(9);
  application.setFont(font);
}

}  // namespace platform
