/*
 * Shows the ordered exports in a small movable window that leaves the rest of the page usable. The
 * rows come from the shared Downloads list, while the controller supplies the collapsed state, the
 * orders still unanswered and the actions of the buttons. An order gets its row only once the
 * server has answered it, and until then an empty list reads "Ordering...".
 */
import CircularProgress from "@mui/material/CircularProgress";
import { observer } from "mobx-react-lite";
import type { Download } from "../../data/downloads/Download";
import { Downloads } from "../../data/downloads/Downloads";
import { IconButton } from "../../ui/buttons/IconButton";
import { classNames } from "../../ui/classNames";
import { Glyph } from "../../ui/Glyph";
import { type Icon, storedIcon } from "../../ui/icons";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";

import { DownloadsController } from "./DownloadsController";
import "./downloads.css";

/**
 * The newest job is on top; toReversed makes a copy, so the shared list keeps its order. A
 * collapsed window gets no fixed height.
 */
export default view(
  DownloadsController,
  (downloads) => (
    <Window
      title="Exports"
      modal={false}
      movable
      fullScreen={false}
      width={440}
      height={downloads.isCollapsed ? undefined : 300}
      className={classNames("downloads", downloads.isCollapsed && "collapsed")}
      tools={
        <IconButton
          glyph={downloads.isCollapsed ? "chevron-up" : "chevron-down"}
          label={downloads.isCollapsed ? "Expand" : "Collapse"}
          onClick={downloads.toggleCollapsed}
        />
      }
      onClose={() => downloads.close()}
    >
      <ul aria-label="Exports">
        {Downloads.records.toReversed().map((job) => (
          <Job key={job.key} job={job} downloads={downloads} />
        ))}
      </ul>
      {!Downloads.records.length && (
        <p className="downloads-empty">{downloads.ordered.size ? "Ordering..." : "No exports."}</p>
      )}
    </Window>
  ),
  { single: true },
);

/**
 * The download button needs both `ready` and a link; until then a spinner takes its place.
 * Removing is possible in either state.
 */
const Job = observer(({ job, downloads }: { job: Download; downloads: DownloadsController }) => (
  <li>
    <Glyph code={iconOf(job)} />
    <span className="downloads-description">{job.description}</span>
    {job.ready && job.link ? (
      <IconButton glyph="download" label="Download" color="primary" onClick={() => downloads.download(job)} />
    ) : (
      <CircularProgress size={16} aria-label="Being prepared" />
    )}
    <IconButton glyph="trash" label="Remove" onClick={() => downloads.removeDownload(job)} />
  </li>
));

/** Only the code point is read: the text comes back from the server and the device. */
function iconOf({ icon = "" }: Download): Icon {
  // "&#xf1c1" gives "f1c1", with or without a closing semicolon. Text of another form gives
  // undefined, and whatever storedIcon can't resolve is shown as a plain file.
  return storedIcon(/^&#x(\w+);?$/.exec(icon)?.[1]) ?? "file";
}
