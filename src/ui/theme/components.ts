import { type Components, darken, getContrastRatio, type Theme } from "@mui/material/styles";

/** A finger needs this much; a mouse gets the denser size that each control has by itself. */
const touchTarget = { "@media (pointer: coarse)": { minHeight: 44 } };
const touchSquare = { "@media (pointer: coarse)": { minHeight: 44, minWidth: 44 } };

/** The colour, dark enough for text in it on white, and for white text on it. */
function readable(color: string): string {
  return getContrastRatio(color, "#fff") < 4.5 ? readable(darken(color, 0.05)) : color;
}

/** Small controls by default: people work in these screens all day. */
export const components: Components<Theme> = {
  MuiButtonBase: { defaultProps: { disableRipple: true } },
  MuiButton: {
    defaultProps: { size: "small", disableElevation: true },
    styleOverrides: {
      root: ({ theme, ownerState: { color } }) => {
        const strong = color && color !== "inherit" ? readable(theme.palette[color].dark) : undefined;
        return {
          minHeight: 32,
          padding: "3px 14px",
          fontSize: theme.typography.button.fontSize,
          ...touchTarget,
          "&.MuiButton-contained:not(.Mui-disabled)": strong && {
            backgroundColor: strong,
            "&:hover": { filter: "brightness(0.92)" },
          },
          "&.MuiButton-outlined:not(.Mui-disabled), &.MuiButton-text:not(.Mui-disabled)": strong && {
            color: strong,
          },
        };
      },
    },
  },
  MuiIconButton: {
    defaultProps: { size: "small" },
    styleOverrides: {
      root: ({ theme }) => ({
        minWidth: 30,
        minHeight: 30,
        borderRadius: 6,
        ...touchSquare,
        // As buttons with a text beside them.
        "&.MuiIconButton-colorPrimary:not(.Mui-disabled)": { color: theme.palette.primary.dark },
      }),
    },
  },
  MuiTab: {
    styleOverrides: {
      root: ({ theme }) => ({
        minHeight: 40,
        minWidth: 48,
        padding: "8px 14px",
        ...touchTarget,
        "&.Mui-selected": { color: theme.palette.primary.dark },
      }),
    },
  },
  MuiTabs: {
    styleOverrides: {
      root: { minHeight: 40 },
      indicator: ({ theme }) => ({ backgroundColor: theme.palette.primary.dark }),
    },
  },
  MuiTypography: { defaultProps: { variantMapping: { body3: "p" } } },
};
