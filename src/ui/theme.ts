/*
 * Builds the one MUI theme from the palette, the defaults of the components, the shadows and the
 * sizes of text, once, when the module is first loaded. The shadows get the same ink as the
 * palette's translucent greys, so both change together. The module declarations only widen MUI's
 * types; the values that belong to them are given to createTheme, which fills in what is left out
 * here.
 */
import { createTheme } from "@mui/material/styles";
import { components } from "./theme/components";
import { createShadows } from "./theme/createShadows";
import { INK_CHANNELS, palette } from "./theme/palette";

declare module "@mui/material/styles" {
  // A variant of text that MUI doesn't have must be declared for the finished theme, for the
  // options of createTheme and for the variant property of Typography: without one of them, its
  // use there doesn't compile.
  interface TypographyVariants {
    body3: React.CSSProperties;
  }
  interface TypographyVariantsOptions {
    body3?: React.CSSProperties;
  }
  interface Duration {
    persistentDrawerLeavingScreen: number;
  }
}
declare module "@mui/material/Typography" {
  interface TypographyPropsVariantOverrides {
    body3: true;
  }
}

/**
 * The named weights and the single variants share these constants, so that a heading is as bold as
 * fontWeightBold says.
 */
const BOLD = 700;
const REGULAR = 400;

/** How Vexo looks, in both layers. Its colours and sizes are custom properties of the page, too. */
export const appTheme = createTheme({
  palette,
  components,
  shadows: createShadows(INK_CHANNELS),
  typography: {
    htmlFontSize: 10, // the root's font size is 62.5%: 1rem is 10 px
    fontFamily: "Arimo, 'Helvetica Neue', Helvetica, Arial, FontAwesome, FontAwesomeBrands, sans-serif",
    fontWeightLight: 300,
    fontWeightRegular: REGULAR,
    fontWeightMedium: 500,
    fontWeightBold: BOLD,
    h1: { fontWeight: BOLD, fontSize: "4.0rem" },
    h2: { fontWeight: BOLD, fontSize: "2.8rem" },
    h3: { fontWeight: BOLD, fontSize: "2.2rem" },
    h4: { fontWeight: BOLD, fontSize: "1.6rem" },
    h5: { fontWeight: BOLD, fontSize: "1.4rem" },
    h6: { fontWeight: BOLD, fontSize: "1.1rem" },
    body1: { fontWeight: REGULAR, fontSize: "1.6rem" },
    body2: { fontWeight: REGULAR, fontSize: "1.4rem" },
    body3: { fontWeight: REGULAR, fontSize: "1.2rem" },
    button: { fontWeight: REGULAR, fontSize: "1.4rem", textTransform: "none" },
  },
  focusVisible: { outlineColor: "#365AE7" }, // primary dark: the main colour is too light to be seen
  zIndex: {
    mobileStepper: 20000,
    fab: 21000,
    speedDial: 21000,
    appBar: 22000,
    drawer: 24000,
    modal: 26000,
    snackbar: 28000,
    tooltip: 30000,
  },
  transitions: { duration: { persistentDrawerLeavingScreen: 195 } },
});
