import { drawComponents } from "../components/ComponentView";
import { fieldFrame, inputProps } from "./FieldFrame";
import { TextField } from "./TextField";
import { textInputProps } from "./textInputProps";

drawComponents(TextField, (field) =>
  fieldFrame(field, <input {...inputProps(field)} {...textInputProps(field)} />),
);
