/** Registers every kind of column that a table can have. */
import "./AttachmentColumn";
import "./CheckColumn";
import "./ColumnGroup";
import "./CounterColumn";
import "./DateColumn";
import "./FormLinkColumn";
import "./InfoColumn";
import "./ListColumn";
import "./NumberColumn";
import "./ShortcutColumn";
import "./TextColumn";
import "./TimeColumn";
