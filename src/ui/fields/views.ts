/** Says how all standard fields are drawn. */
import "./CheckboxGroupView";
import "./CheckboxView";
import "./ComboBoxView";
import "./DateFieldView";
import "./DisplayFieldView";
import "./HintFieldView";
import "./NumberFieldView";
import "./QRCodeView";
import "./TextFieldView";
import "./TextArea";
import "./TimeField";
import "./EnumField";
import "./MultilineComboBox";
import "./Tag";
import "./TagFieldView";
import "./TreeCombo";
import "./smallFieldViews";
