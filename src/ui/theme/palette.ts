/*
 * Defines the colours that the theme is made from and adds to MUI's palette types the ones it
 * doesn't know. Text, dividers and states of controls are mostly one ink at several opacities, so
 * they take on some of the colour beneath them.
 */
import type { PaletteOptions } from "@mui/material/styles";
import { type Accent, type AccentName, accents } from "./accents";

declare module "@mui/material/styles" {
  interface Palette {
    accent: Record<AccentName, Accent>;
    brand: { main: string };
  }
  // Palette types what is read from the finished theme, PaletteOptions what createTheme is given;
  // an addition is needed in both.
  interface PaletteOptions {
    accent: Record<AccentName, Accent>;
    brand: { main: string };
  }
  interface PaletteColor {
    soft: string;
  }
  // Optional here but required in PaletteColor: the compiler doesn't notice a colour defined
  // without it, though readers count on a string.
  interface SimplePaletteColorOptions {
    soft?: string;
  }
  interface TypeBackground {
    grey: string;
  }
  interface TypeText {
    tertiary: string;
  }
}

/**
 * The same colour as "#192434", the primary text: 19, 24 and 34 are 25, 36 and 52 in decimal. They
 * are bare channels, so that createShadows can add opacities of its own.
 */
export const INK_CHANNELS = "25, 36, 52";
const ink = (opacity: number) => `rgba(${INK_CHANNELS}, ${opacity})`;

/**
 * Under action, an opacity stands both in the mixed colour and as a number, from which
 * ThemeCssProperties derives the hover and focus of the other colours. Change both together.
 */
export const palette: PaletteOptions = {
  mode: "light",
  accent: accents,
  action: {
    active: ink(0.6),
    disabled: ink(0.4),
    disabledBackground: ink(0.12),
    disabledOpacity: 0.4,
    focus: ink(0.12),
    focusOpacity: 0.12,
    hover: ink(0.05),
    hoverOpacity: 0.05,
    selected: ink(0.12),
    selectedOpacity: 0.12,
  },
  background: { grey: ink(0.05) },
  brand: { main: "#575688" },
  common: { black: "#192434", white: "#FFFFFF" },
  divider: ink(0.1),
  error: { main: "#ED333A", dark: "#DB2835", light: "#FC3D3B", soft: "#FFCDD4" },
  info: { main: "#3A93DA", dark: "#3681C6", light: "#40A6EE", soft: "#BAE9FF" },
  primary: { main: "#788EF5", dark: "#365AE7", light: "#A2AFF8", soft: "#E9ECFD" },
  secondary: { main: "#575688", dark: "#474573", light: "#6D6F98", soft: "#EAEAF0" },
  success: {
    main: "#00BD5B",
    dark: "#00AE51",
    light: "#00C875",
    soft: "#E3F7EB",
    contrastText: "#FFFFFF",
  },
  warning: {
    main: "#F57C00",
    dark: "#EF6C00",
    light: "#FF9800",
    soft: "#FFE0B2",
    contrastText: "#FFFFFF",
  },
  text: { primary: "#192434", secondary: ink(0.7), tertiary: ink(0.55), disabled: ink(0.4) },
  grey: {
    50: "#ECF0F5",
    100: "#D0DAE1",
    200: "#B4C1CC",
    300: "#96A8B7",
    400: "#7F95A6",
    500: "#698296",
    600: "#5C7284",
    700: "#4C5F6D",
    800: "#3D4C58",
    900: "#2B3740",
    A100: "#F5F5F5",
    A200: "#D3EAFF",
    A400: "#A1D1FF",
    A700: "#87C4FF",
  },
};
