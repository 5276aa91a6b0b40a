import { Collection } from "../../base/records/Collection";
import { Language } from "./Language";

/** All languages that Vexo knows. */
export const Languages = new Collection(Language, { id: "Languages" });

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
