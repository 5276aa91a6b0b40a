/*
 * Builds the evidence page once, when the module loads, so whoever imports it gets the same
 * object. Marks and video sit in a panel of their own. Below it a row of buttons stands over the
 * album, a repeating panel whose entries each hold a picture and a short text.
 */
import type { PageComponent } from "../../../src/base/templates/PageComponent.ts";
import { box, layouts, page, panel } from "./components.ts";

/**
 * The destination is the key of the dynamicpanel below, and both must change together. The
 * function takes only an xtype, so it can be passed straight to map, which also hands over an
 * index.
 */
const rowButton = (xtype: string): PageComponent => ({ xtype, destination: "album", margin: "0 8 0 0" });

/** The page of an inspection that shows what words can't: a marked photo, a video, and an album of further photos. */
export const evidence = page("Evidence", [
  panel(
    "Marks and Function Test",
    [
      {
        xtype: "canvas",
        key: "sketch",
        keyName: "Sketch",
        label: "Mark the defects on a photo",
        width: 440,
        height: 330,
        color: "#FE0600",
        notesVisibilityMode: "front",
      },
      {
        xtype: "video",
        key: "video",
        keyName: "Video",
        label: "Video of the function test",
        width: 440,
        height: 330,
        duration: 30,
      },
    ],
    { itemId: "_evidence" },
  ),
  {
    xtype: "container",
    layout: { type: "hbox", align: "middle" },
    ...box,
    margin: "0 0 8",
    items: [
      { xtype: "label", text: "<b>Album</b>", flex: 1, margin: "0 0 0 12" },
      { ...rowButton("photobutton"), multiple: true },
      ...["addbutton", "movebutton", "removebutton"].map(rowButton),
    ],
  },
  {
    xtype: "dynamicpanel",
    key: "album",
    label: "Album",
    layout: { ...layouts.fields, columns: 4, minColWidth: 130, maxColWidth: 230, justifyContent: "start" },
    ...box,
    items: [
      {
        xtype: "container",
        layout: { type: "vbox", align: "stretch" },
        items: [
          { xtype: "photofield", key: "picture", label: "Picture", width: "100%" },
          { xtype: "textfield", key: "shows", label: "Shows", emptyText: "Shows...", margin: "4 0 0" },
        ],
      },
    ],
  },
]);
