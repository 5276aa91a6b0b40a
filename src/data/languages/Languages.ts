/*
 * Fills a fixed collection of languages as soon as the module is loaded, so importing it is enough
 * to read them. Each description is derived from the two names, as in "German - Deutsch".
 */
import { Collection } from "../../base/records/Collection";
import { derived, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** A language that templates can be translated into. */
class Language extends record(
  {
    code: text(""),
    name: text(""),
    nativeName: text(""),
    /** The country whose flag stands for it. */
    region: text(""),
    description: derived(
      ({ name, nativeName }: { name: string; nativeName: string }) => `${name} - ${nativeName}`,
    ),
  },
  { id: "code" },
) {}

/** All languages that Vexo knows. */
export const Languages = new Collection(Language, { id: "Languages" });

// The four strings of a row are told apart by position alone, so swapping two would still compile.
// The code serves as the record's id and as the key in a LanguageSelection, so it has to be
// unique.
Languages.loadData(
  [
    ["bn", "Bengali", "বাংলা", "BD"],
    ["my", "Burmese", "ဗမာစာ", "MM"],
    ["zh", "Chinese", "中文", "CN"],
    ["en", "English", "English", "US"],
    ["fr", "French", "Français", "FR"],
    ["de", "German", "Deutsch", "DE"],
    ["hi", "Hindi", "हिन्दी", "IN"],
    ["ja", "Japanese", "日本語", "JP"],
    ["id", "Indonesian", "Bahasa Indonesia", "ID"],
    ["km", "Khmer", "ខ្មែរ", "KH"],
    ["pt", "Portuguese", "Português", "PT"],
    ["ru", "Russian", "Русский", "RU"],
    ["es", "Spanish", "Español", "ES"],
    ["th", "Thai", "ไทย", "TH"],
    ["tr", "Turkish", "Türkçe", "TR"],
    ["ur", "Urdu", "اردو", "PK"],
    ["vi", "Vietnamese", "Tiếng Việt", "VN"],
  ].map(([code, name, nativeName, region]) => ({ code, name, nativeName, region })),
);
