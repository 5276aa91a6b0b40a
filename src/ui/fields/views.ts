/** Says how all standard fields are drawn. */
import "./checkboxViews";
import "./comboBoxViews";
import "./dateAndNumberViews";
import "./DisplayFieldView";
import "./HintFieldView";
import "./QRCodeView";
import "./TextArea";
import "./TextFieldView";
import "./TimeField";
import "./EnumField";
import "./MultilineComboBox";
import "./Tag";
import "./TreeCombo";
import "./smallFieldViews";
