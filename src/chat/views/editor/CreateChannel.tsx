/*
 * Shows the wizard for creating a channel as a window with one card for each step. The fields are
 * bound to the controller, which holds the entries, the order of the steps and the active card;
 * the components here draw that and pass clicks back. Until viewIsReady is true, the window has
 * neither cards nor buttons. Next and Back lead through the steps, and where Next is hidden, the
 * button that creates the channel takes its place.
 */
import { observer } from "mobx-react-lite";
import { type FunctionComponent, useEffect, useRef } from "react";
import { counted } from "../../../base/text/counted";
import { ImageField } from "../../../forms/controls/media/ImageField";
import "../../../forms/controls/media/imageFieldViews";
import { Button } from "../../../ui/buttons/Button";
import type { BaseField } from "../../../ui/fields/BaseField";
import { isMobile } from "../../../ui/fields/device";
import { type Binding, Field } from "../../../ui/fields/Field";
import { takeFiles } from "../../../ui/gestures/takeFiles";
import { Grid } from "../../../ui/grid/view/Grid";
import { Cards } from "../../../ui/layouts/Cards";
import { view } from "../../../ui/screens";
import { Window } from "../../../ui/windows/Window";
import { isNarrow } from "../windowSize";
import { CreateChannelController, type Step } from "./CreateChannelController";
import "./editor.css";
import { PartnerPanel } from "./PartnerPanel";

const PICTURE_SIZE = 100;

interface Props {
  wizard: CreateChannelController;
}

export default view(
  CreateChannelController,
  (wizard: CreateChannelController) => (
    <Window
      title="Create a new Direct Message"
      className="vexo-chat-editor"
      width={500}
      height="80%"
      fullScreen={isNarrow()}
      onClose={() => wizard.close()}
      buttons={wizard.viewIsReady && <Buttons wizard={wizard} />}
    >
      {wizard.viewIsReady && (
        <Cards
          active={wizard.activeCard}
          cards={wizard.steps.map((id) => {
            // The component comes from a table outside the render, so it is the same one every
            // time. One made here would be mounted anew with each drawing, and its fields would
            // lose their focus.
            const Content = steps[id];
            return { id, content: <Content wizard={wizard} /> };
          })}
        />
      )}
    </Window>
  ),
  { single: true },
);

/**
 * Next is never disabled here, so any check of a step's entries has to be made in onNext. Creating
 * does wait until there are participants.
 */
const Buttons = observer(({ wizard }: Props) => (
  <>
    {!wizard.isBackHidden && <Button onClick={wizard.onBack}>Back</Button>}
    {wizard.isNextHidden ? (
      <Button look="primary" disabled={!wizard.hasParticipants} onClick={wizard.onCreate}>
        Create with {counted(wizard.channel.users.length, "user")}
      </Button>
    ) : (
      <Button look="primary" onClick={wizard.onNext}>
        Next
      </Button>
    )}
  </>
));

/**
 * The values are those of wizard.isPrivate, to which the radio group is bound, so they must stay
 * booleans.
 */
const kinds = [
  {
    inputValue: true,
    boxLabel: "Private Channel\nFor confidential topics - No new members can be added",
  },
  {
    inputValue: false,
    boxLabel: "Public Channel\nGood for discussions! New Participants can be added to this channel",
  },
];

function TypeStep({ wizard }: Props) {
  return (
    <Field
      type="radiogroup"
      label="What kind of channel will this be?"
      cls="vexo-chat-kinds"
      columns={1}
      items={kinds}
      bind={[wizard, "isPrivate"]}
    />
  );
}

function NameStep({ wizard }: Props) {
  return (
    <>
      <Field
        type="textfield"
        label="Channel name"
        emptyText="Give this channel a name"
        bind={[wizard, "title"]}
      />
      <PictureField bind={[wizard, "imageUrl"]} />
    </>
  );
}

/**
 * Nothing here links the search text or the chosen partner to the list: both go into the wizard,
 * and wizard.people has to follow them there. The step is no observer, so another object in
 * partners or people would not by itself draw it again.
 */
function ParticipantsStep({ wizard }: Props) {
  return (
    <>
      <Field
        type="combo"
        label="Select Partners"
        emptyText="Select Partner"
        store={wizard.partners}
        displayField="tenantName"
        valueField="tenantId"
        forceSelection
        editable={false}
        bind={[wizard, "selectedTenantId"]}
      />
      <Field
        type="searchfield"
        label="Add Users"
        emptyText="Search Users"
        autoFocus={!isMobile}
        checkChangeBuffer={0} // a list that filtered later would move away under a click
        bind={[wizard, "filterUserRoleText"]}
      />
      <Grid grid={wizard.people} label="Users" />
    </>
  );
}

/**
 * Reads selectedTenants as an observer, so the panels follow the selection; with no partner
 * selected, nothing is drawn.
 */
const ConfirmationStep = observer(({ wizard }: Props) =>
  wizard.selectedTenants.map((partner) => (
    <PartnerPanel key={partner.tenantId} partner={partner} wizard={wizard} />
  )),
);

/**
 * The Record type demands a component for every Step, so a new step won't compile without an
 * entry. The order of the cards comes from wizard.steps, not from here.
 */
const steps: Record<Step, FunctionComponent<Props>> = {
  type: TypeStep,
  name: NameStep,
  participants: ParticipantsStep,
  confirmation: ConfirmationStep,
};

/** The picture of a channel, chosen by a click or dropped on it. */
function PictureField<Model extends object>({ bind }: { bind: Binding<Model> }) {
  const frame = useRef<HTMLDivElement>(null);
  const field = useRef<BaseField>(undefined);
  // Runs once, when the frame is there. drop looks up the field at the moment of the drop, and the
  // instanceof check also covers a field that hasn't been made yet: such a drop does nothing. What
  // takeFiles returns serves as the effect's cleanup.
  useEffect(() => {
    const drop = (files: File[]) => field.current instanceof ImageField && field.current.choose(files);
    return frame.current ? takeFiles(frame.current, { drop }) : undefined;
  }, []);
  return (
    <div ref={frame} className="vexo-chat-picture">
      <Field
        type="vexo-image"
        label="Channel icon"
        imageMaxWidth={PICTURE_SIZE}
        imageMaxHeight={PICTURE_SIZE}
        emptyGlyph="user"
        bind={bind}
        field={(made) => {
          // A ref and not state, because nothing that is drawn depends on it.
          field.current = made;
        }}
      />
      <p>Click on the image icon to select a photo or just drag and drop the file into the image box</p>
    </div>
  );
}
