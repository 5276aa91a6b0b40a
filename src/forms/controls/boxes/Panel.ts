import { optional, registerType, type Settings, settings } from "../../../ui/Component";
import { Container } from "../../../ui/components/Container";

export const titleSettings = {
  title: optional<string>(),
  /** `style` of the header. */
  header: optional<Readonly<Settings>>(),
  bodyStyle: optional<Readonly<Settings>>(),
};

/** A box with a title above what it holds. */
export class Panel extends settings(titleSettings, Container) {}

/** A box with its title in the border. */
export class Fieldset extends settings(titleSettings, Container) {}

/** Stands at the top of every printed page. */
export class DocumentHeader extends Container {}

/** Stands at the bottom of every printed page. */
export class DocumentFooter extends Container {}

registerType("panel", Panel);
registerType("fieldset", Fieldset);
registerType("documentheader", DocumentHeader);
registerType("documentfooter", DocumentFooter);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    panel: typeof Panel;
    fieldset: typeof Fieldset;
    documentheader: typeof DocumentHeader;
    documentfooter: typeof DocumentFooter;
  }
}
