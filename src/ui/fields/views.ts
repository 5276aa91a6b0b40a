/** Says how all standard fields are drawn. */
import "./TextFieldView";
