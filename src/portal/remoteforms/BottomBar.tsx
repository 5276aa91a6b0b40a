/*
 * Draws the bar with the selection count, the button for new forms and tasks, the map switch and
 * the actions menu. Both components are MobX observers that keep no state of their own: they read
 * the browser controller and its model, and are drawn again when observable values they read
 * change. Clicks go back to the same controller.
 */
import { observer } from "mobx-react-lite";
import { ResourceService } from "../../data/resources/ResourceService";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { Glyph } from "../../ui/Glyph";
import { SelectionCount } from "../lists/SelectionCount";
import { actionsMenu } from "./actionsMenu";
import { createMenu } from "./createMenu";
import type { RemoteFormsController } from "./RemoteFormsController";

/** What is ticked, and what can be done with it. */
export const BottomBar = observer(({ browser }: { browser: RemoteFormsController }) => {
  // Checking all does nothing while the total is zero or unknown. The switch for saved filters
  // needs both a small screen and visible prefilters.
  const { model, map } = browser;
  const isSmallScreen = browser.inherited("isSmallScreen");
  return (
    <div className="portal-bottom-bar remoteforms-bottom-bar">
      <span>
        <SelectionCount
          selected={browser.selected.length}
          total={browser.total}
          noun="Result"
          isSmallScreen={isSmallScreen}
          onCheckAll={() => browser.total && browser.current.checkAll()}
        />
        {isSmallScreen && model.prefilterVisible && (
          <IconButton
            glyph="filter"
            label="Saved filters"
            pressed={model.prefilterExpanded}
            onClick={() => model.set({ prefilterExpanded: !model.prefilterExpanded })}
          />
        )}
      </span>
      <NewButton browser={browser} />
      <span>
        {map.mapAvailable && (
          <Button look="quiet" glyph="location-dot" pressed={model.mapVisible} onClick={() => map.toggle()}>
            Map
          </Button>
        )}
        <IconButton glyph="ellipsis" label="Actions" menuAlign="br-tr?" menu={() => actionsMenu(browser)} />
      </span>
    </div>
  );
});

/**
 * Holds a line break as markup, which is why it goes into the markup variant of the tip attribute.
 */
const SEVERAL_TEMPLATES =
  "Not compatible with forms of multiple different templates.<br>Limit your selection to single template only.";

const NewButton = observer(({ browser }: { browser: RemoteFormsController }) => {
  const { actions, selected, current } = browser;
  const { newFormAvailable } = browser.model;
  // The empty span keeps three children in the bar, so the parts on either side keep their places.
  if (!newFormAvailable && !actions.isNewFormMerge && !actions.hasTasks) return <span />;

  const from = browser.inherited("isSmallScreen") ? " From" : " From Selected";
  // With nothing ticked the button stays usable, since a new form then needs no source.
  const disabled = selected.length > 0 && !current.singleTemplateSelected;
  // Matters for the menu only. With two documents ticked and no merge possible, the menu offers no
  // form but still a task.
  const offersForm = newFormAvailable && (!selected.length || actions.isNewFormMerge);
  const menu = () =>
    createMenu({
      newForm: offersForm ? () => actions.onNewForm() : undefined,
      newTask: () => actions.createNewTask(selected),
    });
  // With tasks the button opens a menu, and a click also fetches news. Without them it starts a
  // form at once and passes its own element along.
  return (
    // A disabled button gets no pointer events: the tip hangs on what is around it.
    <span data-tip-markup={disabled ? SEVERAL_TEMPLATES : undefined}>
      <Button
        look="primary"
        className="remoteforms-new-btn"
        disabled={disabled}
        {...(actions.hasTasks
          ? {
              menu,
              menuAlign: "b-t?",
              endIcon: <Glyph code="chevron-down" />,
              onClick: ResourceService.fetchNews,
            }
          : { glyph: "plus", onClick: ({ currentTarget }) => actions.onNewForm(currentTarget) })}
      >
        New{selected.length > 0 && from}
      </Button>
    </span>
  );
});
