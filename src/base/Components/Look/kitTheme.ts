/*
 * Turns the page's palettes into theme configurations for antd, one light and one dark. Both are
 * built when the module loads, and from then on a lookup by mode hands out the finished object.
 * The colours and shadows come from the palette, while sizes, radii and durations are written here
 * and are the same in both. The wish for less motion is also read just once, at load, so a change
 * of that setting counts from the next page load.
 */
import { type ThemeConfig, theme } from 'antd';
import { palette } from './palette.generated';
import { ThemeMode } from './themeMode';

// Without motion the kit shows and hides its layers at once.
const motion = !globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches;

/**
 * The kit in the page's colours. Both themes use the kit's default algorithm and get every colour passed: its
 * dark one would shift the violet and turn the planes blue.
 */
function build(colours: (typeof palette)['light']): ThemeConfig {
  // Adds the prefix of the palette's colour keys: c('primary-soft') reads
  // colours['color-primary-soft']. The cast lets any string past the type check, so a misspelt
  // name compiles and gives undefined at run time. Shadows have no such prefix and are therefore
  // read straight from `colours`.
  const c = (name: string) => colours[`color-${name}` as keyof typeof colours];
  // Also serves as the Tag's colorSuccess, which so comes from another palette entry than the
  // general colorSuccess.
  const successText = c('success-text');
  const lampText = c('lamp-text');
  // Errors draw on several palette entries: 'danger-btn' for the base colour and border, this one
  // for text, hover, active, tags and the Dropdown, and 'danger' for the Badge. Changing one
  // leaves the others as they are.
  const dangerText = c('danger-text');
  // Values under `token` hold for the whole kit, and those under `components` replace them for one
  // component: borderRadiusLG is 12 in general, 10 in Dropdown and Popover, 18 in Modal. No
  // component turns on an algorithm of its own, so an override changes that single token and
  // derives nothing from it. Hover variants have to be given beside it, as the Slider does with
  // trackBg and trackHoverBg.
  return {
    algorithm: theme.defaultAlgorithm,
    token: {
      colorPrimary: c('primary'),
      colorPrimaryHover: c('primary-hover'),
      colorPrimaryActive: c('primary-active'),
      colorPrimaryBg: c('primary-soft'),
      colorPrimaryBgHover: c('primary-soft-2'),
      colorPrimaryBorder: c('ring'),
      colorPrimaryBorderHover: c('theme'),
      colorPrimaryText: c('primary-text'),
      colorPrimaryTextHover: c('primary-text'),
      colorPrimaryTextActive: c('primary-text'),
      colorLink: c('primary-text'),
      colorLinkHover: c('primary-text'),
      colorLinkActive: c('primary-text'),

      colorBgLayout: c('bg-canvas'),
      colorBgContainer: c('bg-surface'),
      colorBgElevated: c('bg-elevated'),
      colorBgSpotlight: c('bg-tooltip'),
      colorBgMask: c('bg-mask'),
      colorBgTextHover: c('bg-hover'),
      colorBgTextActive: c('bg-active'),
      colorBgContainerDisabled: c('bg-hover'),

      colorText: c('text-1'),
      colorTextHeading: c('text-1'),
      colorIconHover: c('text-1'),
      colorTextSecondary: c('text-2'),
      colorTextLabel: c('text-2'),
      colorTextTertiary: c('text-3'),
      colorTextDescription: c('text-3'),
      colorTextPlaceholder: c('text-3'),
      colorIcon: c('text-3'),
      colorTextQuaternary: c('text-disabled'),
      colorTextDisabled: c('text-disabled'),

      colorBorder: c('border'),
      colorBorderSecondary: c('split'),
      // Disabled controls are a veil without an outline.
      colorBorderDisabled: 'transparent',
      colorSplit: c('split'),

      colorFill: c('bg-active'),
      colorFillSecondary: c('bg-active'),
      colorFillContent: c('bg-active'),
      colorFillContentHover: c('bg-active'),
      colorFillTertiary: c('bg-hover'),
      colorFillQuaternary: c('bg-hover'),
      colorFillAlter: c('bg-sunken'),
      controlItemBgHover: c('bg-hover'),
      controlItemBgActive: c('primary-soft'),
      controlItemBgActiveHover: c('primary-soft-2'),
      controlOutline: c('focus'),

      colorSuccess: c('success'),
      colorSuccessBorder: c('success'),
      colorSuccessText: successText,
      colorSuccessBg: c('success-soft'),
      colorWarning: c('lamp'),
      colorWarningBorder: c('lamp'),
      colorWarningText: lampText,
      colorWarningBg: c('lamp-soft'),
      colorInfo: c('second'),
      colorInfoBorder: c('second'),
      colorInfoText: c('info-text'),
      colorInfoBg: c('info-soft'),
      colorError: c('danger-btn'),
      colorErrorBorder: c('danger-btn'),
      colorErrorHover: dangerText,
      colorErrorActive: dangerText,
      colorErrorText: dangerText,
      colorErrorTextHover: dangerText,
      colorErrorTextActive: dangerText,
      colorErrorBg: c('danger-soft'),
      colorErrorBgHover: c('danger-soft'),
      colorErrorOutline: `color-mix(in srgb, ${c('danger-btn')} 24%, transparent)`,

      fontFamily: 'var(--zr-font-family)',
      fontSize: 14,
      fontSizeSM: 12,
      fontSizeLG: 16,
      fontSizeXL: 20,
      lineHeight: 1.5714,
      fontWeightStrong: 600,
      borderRadius: 8,
      borderRadiusXS: 4,
      borderRadiusSM: 6,
      borderRadiusLG: 12,
      controlHeight: 32,
      controlHeightSM: 26,
      controlHeightLG: 40,
      lineWidthFocus: 2,
      controlOutlineWidth: 3,
      boxShadow: colours['shadow-2'],
      boxShadowSecondary: colours['shadow-2'],
      motion,
      motionDurationFast: '0.12s',
      motionDurationMid: '0.18s',
      motionDurationSlow: '0.25s',
    },
    components: {
      Button: {
        paddingInline: 14,
        defaultShadow: 'none',
        primaryShadow: 'none',
        dangerShadow: 'none',
        defaultHoverColor: c('text-1'),
        defaultHoverBorderColor: c('text-3'),
        defaultActiveColor: c('text-1'),
        defaultActiveBorderColor: c('text-3'),
        defaultActiveBg: c('bg-active'),
        dangerColor: c('danger-btn-ink'),
      },
      Badge: { colorError: c('danger'), indicatorHeight: 18, textFontSize: 11, textFontWeight: 600 },
      Tag: {
        colorSuccess: successText,
        colorWarning: lampText,
        colorError: dangerText,
        defaultBg: c('bg-active'),
      },
      Pagination: { colorPrimary: c('primary-text'), itemActiveBg: c('primary-soft') },
      Dropdown: { borderRadiusLG: 10, borderRadiusSM: 7, paddingBlock: 5, colorError: dangerText },
      Popover: { borderRadiusLG: 10 },
      Checkbox: { borderRadiusSM: 5, lineWidthBold: 1.6 },
      Switch: { trackHeight: 21, trackMinWidth: 37, handleSize: 17, trackPadding: 2 },
      Slider: {
        trackBg: c('primary'),
        trackHoverBg: c('primary'),
        handleColor: c('primary'),
        railBg: c('border'),
        railHoverBg: c('border'),
      },
      Table: {
        headerBg: c('bg-sunken'),
        headerColor: c('text-3'),
        fontWeightStrong: 400,
        headerSplitColor: 'transparent',
        cellPaddingBlock: 10,
        cellPaddingInline: 20,
        cellFontSize: 13,
        rowHoverBg: c('bg-pane'),
      },
      Tabs: {
        inkBarColor: c('theme'),
        lineWidthBold: 4,
        horizontalItemGutter: 20,
        itemColor: c('text-3'),
        itemHoverColor: c('text-1'),
        itemSelectedColor: c('text-1'),
      },
      Segmented: { trackBg: c('bg-sunken'), itemSelectedBg: c('bg-elevated') },
      Select: {
        optionSelectedBg: c('primary-soft'),
        optionSelectedColor: c('primary-text'),
        optionSelectedFontWeight: 400,
      },
      Modal: {
        borderRadiusLG: 18,
        boxShadow: colours['shadow-3'],
        titleFontSize: 16,
        titleLineHeight: 1.5,
        // The kit reads this one too, though its types leave it out.
        ...({ contentPadding: '24px 32px' } as object),
      },
      Message: { zIndexPopup: 2010 },
    },
  };
}

/**
 * Keyed by the enum's numbers, 0 for light and 1 for dark. Switching the theme needs no new build,
 * and the same mode gives the same object each time.
 */
const themes = {
  [ThemeMode.light]: build(palette.light),
  [ThemeMode.dark]: build(palette.dark),
};

/**
 * Doesn't find out the current mode itself: the caller passes it and has to ask again after a
 * change. The result is shared by whoever asks for that mode, so it must not be altered in place.
 */
export function kitTheme(mode: ThemeMode): ThemeConfig {
  return themes[mode];
}
