import { createContext, useContext, useMemo } from "react";
import { selectLocale } from "../store/selectors";
import { store } from "../store/store";
import { en } from "./en";

type Messages = typeof en;
type Leaves<Section> = {
  [Name in keyof Section & string]: Section[Name] extends string ? Name : `${Name}.${Leaves<Section[Name]>}`;
}[keyof Section & string];

/** The dotted path of a text in the table. */
type MessageKey = Leaves<Messages>;
export type Translate = (key: MessageKey, values?: Readonly<Record<string, unknown>>) => string;

const tables: Readonly<Record<string, Messages>> = { en };

export const LocaleContext = createContext<{ locale: string; messages?: Messages }>({ locale: "en" });

/** Languages without a table of their own read English. */
export function messagesOf(locale: string): Messages {
  return tables[locale] ?? en;
}

/** The texts of a component within `AppRoot`. */
export function useTranslate(): { t: Translate } {
  const { messages } = useContext(LocaleContext);
  return useMemo(() => ({ t: (key, values) => (messages ? textOf(messages, key, values) : "") }), [messages]);
}

/** The same texts for code that draws nothing. */
export const translate: Translate = (key, values) => textOf(messagesOf(selectLocale(store)), key, values);

/** All placeholders are filled in one pass: what a value holds is never taken for one. */
function textOf(messages: Messages, key: MessageKey, values: Readonly<Record<string, unknown>> = {}): string {
  const text = key
    .split(".")
    .reduce<unknown>((section, name) => Reflect.get(Object(section), name), messages);
  if (typeof text !== "string") return "";
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) => {
    const given = Object.keys(values).find((other) => other.toLowerCase() === name.toLowerCase());
    return given === undefined ? placeholder : String(values[given] ?? "");
  });
}
