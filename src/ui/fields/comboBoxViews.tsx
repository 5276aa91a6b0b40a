/*
 * Draws the fields that pick from a list: the plain combo box, the one with tags and the one that
 * sums up its choice. Each builds a text input from the same list properties, changes what
 * differs, and gives the frame the open list as its picker. The keys stay with the input while the
 * list is open, so the line they are at is told to screen readers by its id. Choices, tags and the
 * state of the list are kept by the field, and the views only call its methods.
 */
import type { MouseEvent } from "react";
import { classNames } from "../classNames";
import { drawComponents } from "../components/ComponentView";
import { glyphOf } from "../icons";
import { ComboBox } from "./ComboBox";
import { fieldFrame, inputProps } from "./FieldFrame";
import { BoundList } from "./lists/BoundList";
import { MultiSelect } from "./MultiSelect";
import { TagField } from "./TagField";
import { type Input, textInput } from "./textInput";

drawComponents(ComboBox, (field) =>
  fieldFrame(field, inputOf(field), {
    picker: openListOf(field),
    className: lookupClass(field),
  }),
);

drawComponents(TagField, (field) => {
  const listProps = listInputProps(field);
  const texts = field.chosen.map((value) => field.textOf(value)).join(", ");
  // What follows the spread properties replaces them, so the order matters. The input has no click
  // handler of its own, because its clicks bubble to the element around the tags, which handles
  // them.
  const input = textInput(field, {
    ...listProps,
    // The input itself holds only what is being typed.
    "aria-description":
      [texts, inputProps(field)["aria-description"]].filter(Boolean).join("\n") || undefined,
    onClick: undefined,
    onPaste: (event) => {
      // The browser's own paste is stopped only if the field has made tags of the text. Otherwise
      // the text lands in the input as usual.
      if (field.pasteTags(event.clipboardData.getData("text/plain"))) event.preventDefault();
    },
    className: classNames("field-input", field.chosen.length > 0 && !field.text && "behind-tags"),
    placeholder: field.isEmpty ? listProps.placeholder : undefined,
  });
  // A value that occurs again has its place added to its key: a, b, a give "a ", "b " and "a 2",
  // so equal tags don't share one. Tags beyond `maxTags` are only counted: 7 chosen with a limit
  // of 5 show five tags and "+2".
  return fieldFrame(
    field,
    // biome-ignore lint/a11y/noStaticElementInteractions: the input in it takes the keys
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same
    <div
      className="tags"
      // A press beside the input, as on a tag, doesn't leave the field.
      onMouseDown={(event) => field.hasFocus && event.target !== field.inputElement && event.preventDefault()}
      onClick={() =>
        field.triggerOnClick && !field.isExpanded && !field.isTypedInCell && field.onTriggerClick()
      }
    >
      {field.chosen.slice(0, field.maxTags).map((value, place, chosen) => (
        <TagView
          key={`${value} ${chosen.indexOf(value) === place ? "" : place}`}
          field={field}
          value={value}
          place={place}
        />
      ))}
      {field.chosen.length > field.maxTags && (
        <span className="tag">
          <span>+{field.chosen.length - field.maxTags}</span>
        </span>
      )}
      {input}
    </div>,
    { picker: openListOf(field), className: lookupClass(field) },
  );
});

drawComponents(MultiSelect, (field) =>
  fieldFrame(
    field,
    textInput(field, {
      ...listInputProps(field),
      placeholder: field.summaryText || field.emptyText,
      // Takes the place of the handler from the list properties, so a click here neither selects
      // the text nor calls `press`. While the list is open a click does nothing.
      onClick: () => !field.isExpanded && field.onTriggerClick(),
    }),
    { picker: openListOf(field), className: field.summaryText ? "has-summary" : undefined },
  ),
);

function inputOf(field: ComboBox) {
  const input = textInput(field, listInputProps(field));
  // Without a function to draw the value the bare input is enough. Otherwise the drawn value is
  // added after it, hidden from screen readers, which have the input to read.
  if (!field.drawValue) return input;
  return (
    <div className="field-drawn">
      {input}
      <span aria-hidden>{field.isEmpty ? null : field.drawValue(field.value)}</span>
    </div>
  );
}

function TagView({ field, value, place }: { field: TagField; value: unknown; place: number }) {
  // Names the button that removes the tag even where `drawTag` shows something else, and is shown
  // itself where that gives nothing. The button keeps the focus from leaving the input by stopping
  // the default of the mouse press.
  const text = field.textOf(value);
  return (
    <span className="tag">
      <span>{field.drawTag?.(value) ?? text}</span>
      {!field.isReadOnly && !field.isDisabled && !field.hideTagDeleteButton && (
        <button
          type="button"
          tabIndex={-1}
          aria-label={`Remove ${text}`}
          onMouseDown={(event) => event.preventDefault()}
          onClick={(event) => {
            // The click would otherwise reach the element around the tags, which can open the
            // list.
            event.stopPropagation();
            // The place is passed rather than the value, so that of two equal tags the pressed one
            // is meant.
            field.removeTag(place);
          }}
        >
          {glyphOf("xmark")}
        </button>
      )}
    </span>
  );
}

/** What tells a screen reader that an input has a list, and which line the keyboard is at. */
function listInputProps(field: ComboBox) {
  const { isExpanded, list } = field;
  // `BoundList` gives its lines ids with the same index, counted within the rows shown now, so the
  // two must stay alike. A closed list or one without a highlighted line gives -1, and then no
  // line is named.
  const index = isExpanded && list ? list.highlightedIndex : -1;
  return {
    role: "combobox",
    "aria-expanded": isExpanded,
    "aria-controls": isExpanded ? `${field.id}-list` : undefined,
    "aria-activedescendant": index < 0 ? undefined : `${field.id}-${index}`,
    placeholder: field.placeholder,
    // Chrome drops a pressed selection only after the click, which is to select the name anew.
    onMouseDown: ({ currentTarget }: MouseEvent<Input>) => {
      if (field.holdsName && field.hasFocus) currentTarget.setSelectionRange(0, 0);
    },
    onClick: ({ currentTarget }: MouseEvent<Input>) => {
      if (field.holdsName) currentTarget.select();
      field.press();
    },
  };
}

/** How a field looks that is filled by a search window only. */
function lookupClass({ isLookup, isTypedInCell }: ComboBox): string | undefined {
  return classNames(isLookup && "vexo-lookup-field", isTypedInCell && "vexo-lookup-field__editor");
}

/** The list of a field, where it is open. */
function openListOf(field: ComboBox) {
  // Gives a falsy value rather than an element while the field is closed or has no list.
  return field.isExpanded && field.list && <BoundList field={field} list={field.list} />;
}
