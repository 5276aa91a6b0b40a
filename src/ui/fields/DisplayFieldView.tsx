import { drawComponents } from "../components/ComponentView";
import { DisplayField } from "./DisplayField";
import { fieldFrame, inputStyle } from "./FieldFrame";
import { FormattedText } from "./FormattedText";

drawComponents(DisplayField, (field) =>
  fieldFrame(
    field,
    <output id={field.id} className="display-field" style={inputStyle(field)}>
      {field.htmlEncode ? field.text : <FormattedText>{field.text}</FormattedText>}
    </output>,
    { bare: true },
  ),
);
