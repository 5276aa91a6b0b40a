import { createTheme } from "@mui/material/styles";
import { components } from "./theme/components";
import { createShadows } from "./theme/createShadows";
import { inkChannels, palette } from "./theme/palette";

declare module "@mui/material/styles" {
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

const bold = 700;
const regular = 400;

/** How Vexo looks, in both layers. Its colours and sizes are custom properties of the page, too. */
export const appTheme = createTheme({
  palette,
  components,
  shadows: createShadows(inkChannels),
  typography: {
    htmlFontSize: 10, // the root's font size is 62.5%: 1rem is 10 px
    fontFamily: "Arimo, 'Helvetica Neue', Helvetica, Arial, FontAwesome, FontAwesomeBrands, sans-serif",
    fontWeightLight: 300,
    fontWeightRegular: regular,
    fontWeightMedium: 500,
    fontWeightBold: bold,
    h1: { fontWeight: bold, fontSize: "4.0rem" },
    h2: { fontWeight: bold, fontSize: "2.8rem" },
    h3: { fontWeight: bold, fontSize: "2.2rem" },
    h4: { fontWeight: bold, fontSize: "1.6rem" },
    h5: { fontWeight: bold, fontSize: "1.4rem" },
    h6: { fontWeight: bold, fontSize: "1.1rem" },
    body1: { fontWeight: regular, fontSize: "1.6rem" },
    body2: { fontWeight: regular, fontSize: "1.4rem" },
    body3: { fontWeight: regular, fontSize: "1.2rem" },
    button: { fontWeight: regular, fontSize: "1.4rem", textTransform: "none" },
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
