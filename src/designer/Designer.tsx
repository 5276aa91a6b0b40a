import FormPanel from "../forms/panel/FormPanel";
import { Split } from "../ui/layouts/Split";
import { view } from "../ui/screens";
import { DesignerController } from "./DesignerController";
import { Properties } from "./properties/Properties";
import { FormEditor } from "./structure/FormEditor";
import "./designer.css";

/** The structure of a page, the page as a living form, and the properties of what is selected. */
export default view(DesignerController, ({ editor, canvas, properties }) => (
  <div className="formdesigner">
    <Split
      region={editor.region}
      side="left"
      label="Template Structure"
      collapsible
      panel={<FormEditor editor={editor} />}
    >
      <Split
        region={properties.region}
        side="right"
        label="Properties"
        collapsible
        panel={<Properties properties={properties} />}
      >
        <FormPanel.Draw controller={canvas} />
      </Split>
    </Split>
  </div>
));
