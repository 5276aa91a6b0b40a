/*
 * Tells how each of the static controls is drawn. The elements written out here are handed back to
 * their component through drawnAs and take their place and size from boxStyle; the page markers
 * leave their frame to displayFrame.
 */
import { boxStyle } from "../../../ui/components/boxStyle";
import { drawComponents } from "../../../ui/components/ComponentView";
import { displayFrame } from "../../../ui/fields/DisplayFieldView";
import { FormattedText } from "../../../ui/fields/FormattedText";
import { ImageBox } from "./ImageBox";
import { Label } from "./Label";
import { PageNumber, PagesTotal } from "./PageMarker";
import { BrokenControl, UnknownControl } from "./UnknownControl";
import "./static.css";

drawComponents(Label, (label) => (
  <div ref={label.drawnAs} className="form-label" style={boxStyle(label)} data-tip={label.tooltip}>
    <FormattedText>{label.text ?? ""}</FormattedText>
  </div>
));

drawComponents(PageNumber, (field) => displayFrame(field, { "data-pagenumber": "" }));
drawComponents(PagesTotal, (field) => displayFrame(field, { "data-pagestotal": "" }));

// An empty box keeps the layout as it would be with the control.
drawComponents(UnknownControl, (control) => <div ref={control.drawnAs} style={boxStyle(control)} />);

drawComponents(BrokenControl, (control) => (
  <div ref={control.drawnAs} className="broken-control" style={boxStyle(control)}>
    This part of the form can't be shown.
  </div>
));

// A failed load takes the img element away and shows the message instead. ImageBox.setSrc clears
// the failure, so a new address gets a new element and another try.
drawComponents(ImageBox, (image) => (
  <div ref={image.drawnAs} className="form-image" style={boxStyle(image)}>
    {image.loadFailed && <span className="missing-file">File Not Found</span>}
    {image.src && !image.loadFailed && (
      <img
        src={image.src}
        alt={image.alt ?? ""}
        onLoad={() => image.hasLoaded()}
        onError={() => image.setLoadingFailed()}
      />
    )}
  </div>
));
