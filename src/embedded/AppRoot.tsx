/*
 * Wraps components in the texts of the current locale and in the theme, either as an element or
 * through a function that returns a wrapped component.
 */
import { observer } from "mobx-react-lite";
import { type ComponentType, type ReactNode, useMemo } from "react";
import { AppThemeProvider } from "../ui/AppThemeProvider";
import { appTheme } from "../ui/theme";
import { selectLocale } from "./store/selectors";
import { store } from "./store/store";
import { LocaleContext, messagesOf } from "./translations/useTranslate";

/** Gives an exported component the layer's texts and theme. */
export const AppRoot = observer(({ children }: { children: ReactNode }) => {
  const locale = selectLocale(store);
  // The same object is kept until the locale changes; a new one at each drawing would redraw
  // everything that reads the context.
  const texts = useMemo(() => ({ locale, messages: messagesOf(locale) }), [locale]);
  return (
    <LocaleContext value={texts}>
      <AppThemeProvider theme={appTheme}>{children}</AppThemeProvider>
    </LocaleContext>
  );
});

/**
 * Call it once per page, outside of rendering: each call makes a new component type, which React
 * would mount from scratch.
 */
export function withAppRoot<Props extends object>(Page: ComponentType<Props>): ComponentType<Props> {
  return (props) => (
    <AppRoot>
      <Page {...props} />
    </AppRoot>
  );
}
