/*
 * Shows the settings of one endpoint as JSON text to edit, with a tip and a read-only sample where
 * the endpoint has them. The view keeps no state: it draws what `RawController` holds and passes
 * typing, choosing, reloading, saving and closing back to it. While the controller has no text,
 * the text area is disabled; while it is busy, the text can be read but not changed.
 */
import { Button } from "../../ui/buttons/Button";
import { Field } from "../../ui/fields/Field";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { indented } from "./jsonText";
import { RawController } from "./RawController";
import "./raw.css";

export default view(RawController, (raw: RawController) => {
  const { path, tip, sample } = raw.endpoint ?? {};
  return (
    <Window
      title={raw.title}
      className="raw-settings"
      fullScreen
      onClose={() => raw.close()}
      buttons={
        <Button look="primary" disabled={!raw.maySave} onClick={raw.save}>
          Save
        </Button>
      }
    >
      <div className="raw-settings-choice">
        <Field
          type="combo"
          ariaLabel="Settings"
          emptyText="Select..."
          items={raw.inputs.endpoints.map(({ name, path }) => ({ name, path }))}
          displayField="name"
          valueField="path"
          editable={false}
          value={path}
          onChange={async (chosen: string, field) => {
            await raw.choose(chosen);
            // The user may refuse to give up a typed text, and then the endpoint stays. Without
            // this, the field would name "General" above the text of "Tags".
            field.setValue(raw.endpoint?.path);
          }}
        />
        <Button onClick={raw.reload}>Get</Button>
      </div>
      {tip && (
        <section>
          <h3>Tip</h3>
          {tip}
        </section>
      )}
      {sample !== undefined && (
        <section>
          <h3>Sample JSON</h3>
          <textarea
            className="raw-settings-sample"
            aria-label="Sample JSON"
            readOnly
            value={typeof sample === "string" ? sample : indented(sample)}
          />
        </section>
      )}
      <textarea
        className="raw-settings-text"
        aria-label="JSON"
        spellCheck={false}
        autoCapitalize="off"
        disabled={raw.text === undefined}
        readOnly={raw.isBusy}
        value={raw.text ?? ""}
        onChange={(event) => raw.edit(event.target.value)}
      />
    </Window>
  );
});
