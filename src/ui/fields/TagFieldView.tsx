/*
 * Draws the two fields that hold several values, both as a text input inside the common field
 * frame with the open list as its picker. A TagField shows its choice as tags before the input,
 * while a MultiSelect sums it up in the placeholder. The drawings keep no state: they read the
 * field and hand clicks back to it.
 */
import { classNames } from "../classNames";
import { drawComponents } from "../components/ComponentView";
import { glyphOf } from "../icons";
import { fieldFrame } from "./FieldFrame";
import { listInputProps } from "./lists/listInputProps";
import { lookupClass } from "./lists/lookupClass";
import { openListOf } from "./lists/openListOf";
import { MultiSelect } from "./MultiSelect";
import { TagField } from "./TagField";
import { textInput } from "./textInput";

drawComponents(TagField, (field) => {
  // isTypable covers editable and read-only, but not disabled, so that is asked here too.
  const isTyping = field.isTypable && !field.isDisabled;
  const listProps = listInputProps(field);
  // The spread comes first so that the lines after it win. The click is left to the element around
  // the input, which the event reaches by bubbling.
  const input = textInput(field, {
    ...listProps,
    onClick: undefined,
    className: classNames("field-input", !isTyping && field.chosen.length > 0 && "unseen"),
    placeholder: field.isEmpty ? listProps.placeholder : undefined,
  });
  // With maxTags at 3 and five values, three tags and "+2" are drawn. The default, infinity, shows
  // them all.
  return fieldFrame(
    field,
    // biome-ignore lint/a11y/noStaticElementInteractions: the input in it takes the keys
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same
    <div
      className="tags"
      onClick={() =>
        field.triggerOnClick && !field.isExpanded && !field.isTypedInCell && field.onTriggerClick()
      }
    >
      {field.chosen.slice(0, field.maxTags).map((value) => (
        <TagView key={String(value)} field={field} value={value} />
      ))}
      {field.chosen.length > field.maxTags && (
        <span className="tag">+{field.chosen.length - field.maxTags}</span>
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
      // While the list is open, a click does nothing here.
      onClick: () => !field.isExpanded && field.onTriggerClick(),
    }),
    { picker: openListOf(field), className: field.summaryText ? "has-summary" : undefined },
  ),
);

function TagView({ field, value }: { field: TagField; value: unknown }) {
  // The button's label needs this text even where drawTag draws something else.
  const text = field.textOf(value);
  return (
    <span className="tag">
      {field.drawTag?.(value) ?? text}
      {!field.isReadOnly && !field.isDisabled && !field.hideTagDeleteButton && (
        <button
          type="button"
          tabIndex={-1}
          aria-label={`Remove ${text}`}
          onMouseDown={(event) => event.preventDefault()}
          onClick={(event) => {
            // Otherwise the click would bubble to the element around the tags and could open the
            // list.
            event.stopPropagation();
            field.removeTag(value);
          }}
        >
          {glyphOf("xmark")}
        </button>
      )}
    </span>
  );
}
