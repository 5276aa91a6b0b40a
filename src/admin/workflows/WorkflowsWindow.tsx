/*
 * Lays out the full-screen window: choices of target and type in the toolbar, and beside them the
 * grid for that pair with its buttons. A choice calls `show` on the controller, which sets the
 * observable target and type and loads if needed; the observer components then redraw with the new
 * grid. No state is kept here, so what is typed lives in the controller's grids.
 */
import { observer } from "mobx-react-lite";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { ToggleGroup } from "../../ui/buttons/ToggleGroup";
import { Grid } from "../../ui/grid/view/Grid";
import { view } from "../../ui/screens";
import { Mask } from "../../ui/windows/Mask";
import { Window } from "../../ui/windows/Window";
import { type TargetType, targets } from "./Workflow";
import { WorkflowsController } from "./WorkflowsController";
import { workflowTypes } from "./workflowTypes";
import "./workflows.css";

export default view(WorkflowsController, (workflows: WorkflowsController) => (
  <Window
    title="Manage Workflows"
    fullScreen
    className="workflows"
    toolbar={<Choices workflows={workflows} />}
    onClose={() => workflows.close()}
  >
    <WorkflowsOfType workflows={workflows} />
  </Window>
));

type Props = { workflows: WorkflowsController };

/**
 * Built once, as the targets are fixed. The types are mapped at each drawing instead, because task
 * management depends on an inherited setting.
 */
const targetChoices = (Object.keys(targets) as TargetType[]).map((value) => ({
  value,
  text: targets[value].label,
  glyph: targets[value].glyph,
}));

const Choices = observer(({ workflows }: Props) => (
  <nav className="workflow-choices">
    <h2>Manage Workflows</h2>
    <div className="workflow-targets">
      <ToggleGroup
        label="Apply to"
        iconsOnly
        choices={targetChoices}
        value={workflows.target}
        onChange={(target) => workflows.show({ target })}
      />
      <span>{targets[workflows.target].label}</span>
    </div>
    <ToggleGroup
      label="Type"
      vertical
      choices={workflows.types.map((value) => ({
        value,
        text: workflowTypes[value].label,
        glyph: workflowTypes[value].glyph,
      }))}
      value={workflows.type}
      onChange={(type) => workflows.show({ type })}
    />
  </nav>
));

const WorkflowsOfType = observer(({ workflows }: Props) => {
  // Reading `grid` creates it on first use for this type and target. The same pair is the key of
  // the Grid below, so React mounts a fresh view for each grid instead of reusing one whose title
  // may be equal. The mask stays away while the controller is busy, even if the source is loading.
  const { grid, type, target, isBusy } = workflows;
  const { title } = grid.type;
  return (
    <>
      <header className="window-header">
        <div className="window-titles">
          <h2>{title}</h2>
        </div>
        <IconButton glyph="xmark" label="Close" onClick={() => workflows.close()} />
      </header>
      <div className="workflow-list">
        <Grid key={`${type} ${target}`} grid={grid} label={title} />
        <footer className="window-foot">
          <Button glyph="trash-can" disabled={!workflows.mayDelete} onClick={workflows.removeWorkflow}>
            Delete Workflow
          </Button>
          <Button glyph="plus" look="primary" onClick={workflows.addWorkflow}>
            Add Workflow
          </Button>
        </footer>
        <Mask text={grid.settings.source.isLoading && !isBusy ? workflows.loadingText : undefined} />
      </div>
    </>
  );
});
