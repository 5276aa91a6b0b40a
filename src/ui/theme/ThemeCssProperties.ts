/*
 * Writes chosen values of an MUI theme into the document as CSS custom properties. A theme passes
 * through requiredProperties, which picks the values, and declarations, which flattens them to
 * text; that text then replaces the whole content of a single style sheet. The shared instance
 * owns this sheet and remembers the theme written last, so another theme takes the place of the
 * former one instead of being added to it.
 */
import { alpha, type PaletteColor, type Theme } from "@mui/material/styles";

/**
 * A tree whose leaves become values. An undefined leaf would be written as the word "undefined",
 * so what is picked has to exist in the finished theme.
 */
type Entries = { [name: string]: string | number | undefined | Entries };

/** Writes the theme into the page as custom properties, for style sheets of the main layer. */
export class ThemeCssProperties {
  static #instance: ThemeCssProperties | undefined;
  /**
   * Making an instance already adds its sheet to the document, still empty; a second instance
   * would add a second sheet.
   */
  readonly #sheet = addSheet();
  #written: Theme | undefined;

  /** The one for this page, made when first asked for: tests without a page have no style sheets. */
  static get instance(): ThemeCssProperties {
    ThemeCssProperties.#instance ??= new ThemeCssProperties();
    return ThemeCssProperties.#instance;
  }

  /** The same theme is not written again: that would have the whole page styled anew. */
  setCSSProperties(theme: Theme): void {
    // Themes are compared by identity: one that was changed in place counts as written already, so
    // a change needs a new theme object.
    if (theme === this.#written) return;
    this.#written = theme;
    this.#sheet.replaceSync(`:root,:host { ${declarations(requiredProperties(theme)).join("")} }`);
  }
}

function addSheet(): Pick<CSSStyleSheet, "replaceSync"> {
  if (document.adoptedStyleSheets) {
    const sheet = new CSSStyleSheet();
    // The list is assigned anew with the sheets of others kept in it, since some browsers give out
    // a frozen array that can't be pushed to.
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet];
    return sheet;
  }
  // Older browsers have style sheets in elements only.
  const style = document.head.appendChild(document.createElement("style"));
  // Offers the same method as a constructed sheet, so that the caller needn't know which kind it
  // holds.
  return {
    replaceSync: (text) => {
      style.textContent = text;
    },
  };
}

/** "palette", "text", "primary" is written as "--palette-text-primary". */
function declarations(entries: Entries, path: string[] = []): string[] {
  return Object.entries(entries).flatMap(([name, value]) => {
    const here = [...path, name];
    if (typeof value === "object") return declarations(value, here);
    // The path "typography", "h4", "fontSize" is joined to "typography-h4-fontSize", then each
    // capital gets a hyphen before it: "--typography-h4-font-size". Renaming a key below therefore
    // renames the property that style sheets use.
    const property = here.join("-").replace(/[A-Z]/g, "-$&").toLowerCase();
    return `--${property}: ${value};`;
  });
}

/**
 * Only what is listed here reaches the page: a style sheet that needs another value of the theme
 * needs an entry for it.
 */
function requiredProperties({ palette, shadows, shape, transitions, typography }: Theme): Entries {
  const { action, error, primary, secondary, success, text, warning } = palette;
  const shades = ({ main, dark, light }: PaletteColor) => ({ main, dark, light });
  // Mixed from the main colour with the opacities of the theme: "#788EF5" at a hoverOpacity of
  // 0.05 becomes "rgba(120, 142, 245, 0.05)".
  const hoverAndFocus = ({ main }: PaletteColor) => ({
    hover: alpha(main, action.hoverOpacity),
    focus: alpha(main, action.focusOpacity),
  });
  const outlinedBorder = ({ main }: PaletteColor) => ({ outlinedBorder: alpha(main, 0.5) });
  const whole = (color: PaletteColor) => ({
    ...shades(color),
    soft: color.soft,
    contrastText: color.contrastText,
    ...hoverAndFocus(color),
    ...outlinedBorder(color),
  });
  return {
    palette: {
      action: { ...action },
      background: { grey: palette.background.grey },
      brand: palette.brand,
      common: { ...palette.common },
      divider: palette.divider,
      error: whole(error),
      primary: whole(primary),
      warning: whole(warning),
      secondary: { ...shades(secondary), ...hoverAndFocus(secondary) },
      success: { ...shades(success), ...hoverAndFocus(success), ...outlinedBorder(success) },
      text: {
        primary: text.primary,
        secondary: text.secondary,
        tertiary: text.tertiary,
        disabled: text.disabled,
      },
    },
    shadows: { 8: shadows[8] },
    shape: { ...shape },
    transitions: {
      easing: { easeInOut: transitions.easing.easeInOut },
      duration: { short: transitions.duration.short },
    },
    typography: {
      fontFamily: typography.fontFamily,
      fontWeightRegular: typography.fontWeightRegular,
      fontWeightBold: typography.fontWeightBold,
      h3: { fontSize: typography.h3.fontSize },
      h4: { fontSize: typography.h4.fontSize },
      h5: { fontSize: typography.h5.fontSize },
      body2: { fontSize: typography.body2.fontSize },
      body3: { fontSize: typography.body3.fontSize },
      button: { fontSize: typography.button.fontSize, fontWeight: typography.button.fontWeight },
    },
  } as Entries;
}
