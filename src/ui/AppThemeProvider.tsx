import { type Theme, ThemeProvider } from "@mui/material/styles";
import { type ReactNode, useEffect } from "react";
import "./theme/base.css";
import { ThemeCssProperties } from "./theme/ThemeCssProperties";

/** Gives its children the theme, and the page the theme's custom properties. */
export function AppThemeProvider({ theme, children }: { theme: Theme; children: ReactNode }) {
  useEffect(() => ThemeCssProperties.instance.setCSSProperties(theme), [theme]);
  return <ThemeProvider theme={theme}>{children}</ThemeProvider>;
}
