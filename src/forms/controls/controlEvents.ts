/*
 * Adds the names of the form controls' events to ComponentEventNames, grouped by the kind of
 * control. The import makes this file a module, without which the block couldn't extend the
 * existing declaration.
 */
import "../../ui/components/ComponentEvent";

declare module "../../ui/components/ComponentEvent" {
  interface ComponentEventNames {
    media: "load" | "error" | "undraw" | "takephoto" | "getphotoalbum" | "photochange" | "rotate";
    video: "takevideo" | "videochange" | "thumbchange";
    drawing: "clear" | "canvaschange" | "noteschange";
    rows:
      | "beforerenumber"
      | "insert"
      | "delete"
      | "swap"
      | "edit"
      | "update"
      | "buttonrender"
      | "buttonclick";
    cells: "beforeputcelldata" | "afterputcelldata";
    /**
     * The same three names stand as events in buttonKinds.
     */
    buttons: "printlabel" | "mergeform" | "invitepartner";
    page: "skipchange";
    list: "dataViewListValueUpdate" | "initValueUpdate";
    design: "resized" | "afterresize";
  }
}
