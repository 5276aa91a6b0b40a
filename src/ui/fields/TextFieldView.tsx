/*
 * Draws a text field as a single text input inside the common field frame.
 */
import { drawComponents } from "../components/ComponentView";
import { fieldFrame } from "./FieldFrame";
import { TextField } from "./TextField";
import { textInput } from "./textInput";

drawComponents(TextField, (field) => fieldFrame(field, textInput(field)));
