/** Registers every type of component that the pages of a template can hold. None of it needs a page to draw on. */
import "../../ui/components/Container";
import "../../ui/fields/Checkbox";
import "../../ui/fields/CheckboxGroup";
import "../../ui/fields/ComboBox";
import "../../ui/fields/DateField";
import "../../ui/fields/DisplayField";
import "../../ui/fields/NumberField";
import "../../ui/fields/TextArea";
import "../../ui/fields/TextField";
import "../../ui/fields/TimeField";
import "./boxes/Panel";
import "./pages/Page";
import "./rows/DynamicPages";
import "./rows/DynamicPanel";
import "./static/ImageBox";
import "./static/Label";
import "./static/UnknownControl";
