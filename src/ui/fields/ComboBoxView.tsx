import { drawComponents } from "../components/ComponentView";
import { ComboBox } from "./ComboBox";
import { fieldFrame } from "./FieldFrame";
import { listInputProps } from "./lists/listInputProps";
import { lookupClass } from "./lists/lookupClass";
import { openListOf } from "./lists/openListOf";
import { textInput } from "./textInput";

drawComponents(ComboBox, (field) =>
  fieldFrame(field, textInput(field, listInputProps(field)), {
    picker: openListOf(field),
    className: lookupClass(field),
  }),
);
