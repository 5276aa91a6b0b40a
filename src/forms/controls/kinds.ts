/*
 * Sorts components by class at run time, so that code holding a plain Component can narrow it
 * before using it. The groups overlap: a BaseField or BlockTable both takes a value and can be
 * validated, while a FlexTable only takes a value.
 */
import type { Component } from "../../ui/Component";
import { BaseField } from "../../ui/fields/BaseField";
import { AttachmentButton } from "./buttons/AttachmentButton";
import { BlockTable } from "./measurements/BlockTable";
import { MediaField } from "./media/MediaField";
import { ImageBox } from "./static/ImageBox";
import { FlexTable } from "./tables/flex/FlexTable";
import { Table } from "./tables/Table";

/** Whatever shows one value, and takes another one. */
export type ValueControl = BaseField | BlockTable | FlexTable;

/** Whatever shows files of the document or the template. */
export type FileControl = ImageBox | MediaField;

/** Whatever can say that something is wrong with it. */
export type CheckedControl = AttachmentButton | BaseField | BlockTable | MediaField | Table;

export function takesValue(component: Component | undefined): component is ValueControl {
  // Subclasses pass too, and undefined gives false. The compiler doesn't compare this list with
  // ValueControl, so a class added to one must be added to the other.
  return component instanceof BaseField || component instanceof BlockTable || component instanceof FlexTable;
}

export function showsFile(component: Component | undefined): component is FileControl {
  return component instanceof MediaField || component instanceof ImageBox;
}

/**
 * Unlike the other two guards, this one needs a component that exists.
 */
export function canValidate(component: Component): component is CheckedControl {
  return (
    component instanceof BaseField ||
    component instanceof MediaField ||
    component instanceof Table ||
    component instanceof BlockTable ||
    component instanceof AttachmentButton
  );
}
