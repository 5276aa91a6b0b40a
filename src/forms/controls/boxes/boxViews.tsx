/*
 * Tells the component views how boxes with titles and the bands of a printed page are drawn, which
 * happens on import. A panel is a frame from `titledBox` around a body styled by `bodyStyle`; both
 * are exported for other views to share. Each view hands `drawnAs` to its outermost element.
 */
import type { CSSProperties, ReactNode } from "react";
import type { Component, Settings } from "../../../ui/Component";
import { classNames } from "../../../ui/classNames";
import { boxStyle, readStyle } from "../../../ui/components/boxStyle";
import { drawComponents } from "../../../ui/components/ComponentView";
import { boxOf } from "../../../ui/components/ContainerView";
import { DocumentFooter, DocumentHeader, Fieldset, Panel } from "./Panel";
import "./boxes.css";

drawComponents(Panel, (panel) =>
  titledBox(panel, boxOf(panel, { className: "panel-body", style: bodyStyle(panel) })),
);

drawComponents(Fieldset, (fieldset) => (
  <fieldset
    ref={fieldset.drawnAs}
    className={classNames("fieldset", fieldset.cls)}
    style={boxStyle(fieldset)}
  >
    {fieldset.title && <legend>{fieldset.title}</legend>}
    {boxOf(fieldset)}
  </fieldset>
));

// A band has no frame of its own, so the ref, classes and style go straight to the box that holds
// its contents.
for (const Band of [DocumentHeader, DocumentFooter]) {
  drawComponents(Band, (band) =>
    boxOf(band, {
      ref: band.drawnAs,
      className: classNames("vexo-page", "page-band", band.cls),
      style: boxStyle(band),
    }),
  );
}

/** The frame of a box with a title. */
export function titledBox(
  box: Component & { title?: string; header?: Readonly<Settings> },
  body: ReactNode,
): ReactNode {
  return (
    <section
      ref={box.drawnAs}
      className={classNames("panel", Boolean(box.height) && "has-height", box.cls)}
      style={boxStyle(box)}
      aria-label={box.title}
    >
      {box.title && (
        <header className="panel-header" style={readStyle(box.header?.style)}>
          {box.title}
        </header>
      )}
      {body}
    </section>
  );
}

/**
 * The conditional style is spread last and wins: a black text colour in `bodyStyle` gives way to a
 * conditional red.
 */
export function bodyStyle(box: Component): CSSProperties {
  return { ...readStyle(box.get("bodyStyle")), ...readStyle(box.conditionalStyle) };
}
