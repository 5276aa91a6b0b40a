/*
 * Draws the call's window from the observable state of `VideoCallController`: the tiles, notices,
 * thumbnails, device fields and control bar. The components hold almost no state themselves.
 * Clicks go to the controller's methods, and the changed state comes back through the observers.
 * While somebody shares a screen, that tile fills the stage and the others shrink to thumbnails.
 */
import { observer } from "mobx-react-lite";
import { type CSSProperties, useRef, useState } from "react";
import { browserFacts } from "../../platform/browser";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { classNames } from "../../ui/classNames";
import type { BaseField } from "../../ui/fields/BaseField";
import { Field } from "../../ui/fields/Field";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { useSize } from "../views/useSize";
import { floatingFrame } from "../views/windowSize";
import type { DeviceChoice } from "./DeviceChoice";
import { Thumbnail, Tile } from "./Tile";
import { columnsFor } from "./tileGeometry";
import { VideoCallController } from "./VideoCallController";
import "./videocall.css";

interface Props {
  call: VideoCallController;
}

/**
 * Read once when the module loads. Phones get neither the thumbnails nor the button for sharing
 * the screen.
 */
const isPhone = browserFacts().device === "Phone";

/**
 * `onClose` is passed only before joining. During a call the user goes through the Leave button
 * instead, which also confirms the leaving.
 */
export default view(
  VideoCallController,
  (call: VideoCallController) => (
    <Window
      title={call.inputs.title}
      className={classNames("vexo-videocall", call.isBesideChat && "vexo-chat-right")}
      {...floatingFrame(call.isBesideChat)}
      onClose={call.state === "onboarding" ? () => call.close() : undefined}
    >
      <Tiles call={call} />
      {call.isRejoining && (
        <p className="vexo-videocall-notice" role="status">
          The connection was lost. Joining the video room again...
        </p>
      )}
      {call.refusal && (
        <p className="vexo-videocall-notice" role="status">
          {call.refusal}
        </p>
      )}
      {call.lead && !isPhone && <Thumbnails call={call} />}
      {call.audioSettingsVisible && (
        <div className="vexo-videocall-devices">
          {[call.speaker, call.microphone, call.camera].map((choice) => (
            <DeviceField key={choice.label} choice={choice} />
          ))}
        </div>
      )}
      <ControlBar call={call} />
    </Window>
  ),
  { single: true },
);

const Tiles = observer(({ call }: Props) => {
  const { participants, lead } = call;
  const area = useRef<HTMLDivElement>(null);
  // With a lead there is one visible tile. The others stay mounted but hidden, because their audio
  // elements must go on playing.
  const shown = lead ? 1 : participants.length;
  const columns = columnsFor(shown, useSize(area));
  // Five tiles in three columns need Math.ceil(5 / 3) = 2 rows. The cast is needed because the
  // type knows no custom properties.
  const shares = { "--columns": columns, "--rows": Math.ceil(shown / columns) } as CSSProperties;
  return (
    <div className="vexo-videocall-stage">
      <div ref={area} className={`vexo-videocall-tiles ${call.state}`} style={shares}>
        {participants.map((participant) => (
          <Tile
            key={participant.sid ?? ""}
            participant={participant}
            hidden={Boolean(lead && lead !== participant)}
          />
        ))}
      </div>
    </div>
  );
});

const Thumbnails = observer(({ call }: Props) => {
  // Lives in the strip itself, so it is open again when the next shared screen brings the strip
  // back.
  const [isOpen, setOpen] = useState(true);
  return (
    <div className="vexo-videocall-strip">
      <IconButton
        glyph={isOpen ? "angle-down" : "angle-up"}
        label={isOpen ? "Hide participants" : "Show participants"}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && (
        <div className="thumbnails">
          {call.participants.map((participant) => (
            <Thumbnail key={participant.sid ?? ""} participant={participant} />
          ))}
        </div>
      )}
    </div>
  );
});

/**
 * The field shows what is really in use, not what was last clicked: `DeviceChoice` changes
 * `selected` only after the device has been taken.
 */
const DeviceField = observer(({ choice }: { choice: DeviceChoice }) => {
  const choose = async (deviceId: string | null, field: BaseField) => {
    if (deviceId) await choice.choose(deviceId);
    // Runs after a refused or empty choice too, and puts the field back to the device still in
    // use.
    field.setValue(choice.selected);
  };
  return (
    <Field
      type="combo"
      label={choice.label}
      items={choice.entries}
      valueField="v"
      value={choice.selected}
      editable={false}
      forceSelection
      onChange={choose}
    />
  );
});

const ControlBar = observer(({ call }: Props) => {
  const { state, isSharing } = call;
  // True also when the browser gives no device, so the button looks switched off although the user
  // never pressed it.
  const [isMicrophoneOff, isCameraOff] = [call.isOff("audio"), call.isOff("video")];
  // While joining there are no buttons at all, so nothing can be toggled or joined twice in
  // between.
  if (state === "joining")
    return (
      <div className="vexo-videocall-controls">
        <span role="status">Joining the video room...</span>
      </div>
    );
  // Labels stay the same in both states, since `pressed` already tells whether the function is on.
  // The handlers can be passed bare because the controller defines them as arrow functions.
  // Sharing needs a connected room, so its button appears only in the call and is disabled during
  // a rejoin.
  return (
    <div className="vexo-videocall-controls">
      <div>
        <IconButton
          glyph={isMicrophoneOff ? "microphone-slash" : "microphone"}
          label="Mute microphone"
          pressed={isMicrophoneOff}
          onClick={call.toggleMicrophone}
        />
        <IconButton
          glyph={isCameraOff ? "video-slash" : "video"}
          label="Turn camera off"
          pressed={isCameraOff}
          onClick={call.toggleCamera}
        />
        {state === "incall" && !isPhone && (
          <IconButton
            glyph={isSharing ? "power-off" : "desktop"}
            label="Share screen"
            pressed={isSharing}
            disabled={call.isRejoining}
            onClick={call.toggleScreenShare}
          />
        )}
      </div>
      {state === "incall" ? (
        <Button look="danger" onClick={call.onLeaveCall}>
          Leave
        </Button>
      ) : (
        <Button look="primary" onClick={call.onJoinCall}>
          Join Now
        </Button>
      )}
      <div>
        <IconButton
          glyph="gear"
          label="Devices"
          aria-expanded={call.audioSettingsVisible}
          onClick={call.toggleSettings}
        />
      </div>
    </div>
  );
});
