import { type Theme, ThemeProvider } from "@mui/material/styles";
import { type ReactNode, useInsertionEffect } from "react";
import "./theme/base.css";
import { ThemeCssProperties } from "./theme/ThemeCssProperties";

/** Gives its children the theme, and the page the theme's custom properties: before they are measured and painted. */
export function AppThemeProvider({ theme, children }: { theme: Theme; children: ReactNode }) {
  useInsertionEffect(() => ThemeCssProperties.instance.setCSSProperties(theme), [theme]);
  return <ThemeProvider theme={theme}>{children}</ThemeProvider>;
}
