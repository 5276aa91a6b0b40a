/*
 * Shows the grid of translations with a button for choosing languages. The menu reads the current
 * selection from the controller and hands a new one to selectLanguages, which shows, hides and
 * empties the columns.
 */
import { localeMenu } from "../../../data/languages/localeMenu";
import { Button } from "../../../ui/buttons/Button";
import { GridWindow } from "../../../ui/grid/view/GridWindow";
import { view } from "../../../ui/screens";
import { TranslationsController } from "./TranslationsController";

export default view(TranslationsController, (editor) => {
  const languages = localeMenu(
    () => editor.trMenuSelection,
    (selection) => editor.selectLanguages(selection),
  );
  const buttons = (
    <Button glyph="language" menu={languages} menuAlign="bl-tl?">
      Select Translations
    </Button>
  );
  return <GridWindow title="Translations" grid={editor.grid} buttons={buttons} />;
});
