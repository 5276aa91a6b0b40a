/*
 * Lays out the user settings window and binds its fields to what the controller holds. Until the
 * settings exist the form is empty and a mask shows the loading text; after that the fields write
 * directly into the record or the model. Nothing is kept here: saving, closing and the busy state
 * belong to the controller.
 */
import { Data } from "../../base/reference/Data";
import { Languages } from "../../data/languages/Languages";
import "../../forms/controls/media/imageFieldViews";
import { Button } from "../../ui/buttons/Button";
import { Field, FormOfFields } from "../../ui/fields/Field";
import { pageSize } from "../../ui/pageSize";
import { view } from "../../ui/screens";
import { Mask } from "../../ui/windows/Mask";
import { Window } from "../../ui/windows/Window";
import { UserController } from "./UserController";
import { delayUnits, numberFormats, type UserModel } from "./UserModel";
import "./user.css";

/**
 * Limits both the width and the height of the photo.
 */
const PHOTO_SIZE = 100;
/**
 * On pages narrower than this, the window takes the full screen instead of its 320 width.
 */
const PHONE_WIDTH = 480;
/**
 * Serves as the visible legend and also as the accessible name of the number field, which has no
 * label of its own.
 */
const REMINDER = "Unread Notifications Email Reminder";

/**
 * Save is disabled while there are no settings, while the record is unchanged and while the
 * controller is busy. It asks the record's isChanged and not the model's isEdited, so a delay that
 * was only rounded on opening can be saved too. The height is capped by the page: on a page 700
 * high the window gets 700, not 780.
 */
export default view(UserController, (own: UserController) => (
  <Window
    title="My User Settings"
    className="user-settings"
    width={320}
    height={Math.min(780, pageSize.height)}
    fullScreen={pageSize.width < PHONE_WIDTH}
    onClose={() => own.close()}
    submitsOnEnter
    buttons={
      <Button look="primary" disabled={!own.settings?.user.isChanged || own.isBusy} onClick={own.save}>
        Save
      </Button>
    }
  >
    <FormOfFields value={own.form}>{own.settings && fieldsOf(own.settings)}</FormOfFields>
    {/* Over the body only: the window can be closed while it waits. */}
    <Mask text={own.settings ? undefined : own.loadingText} />
  </Window>
));

/**
 * Called only once the settings are there. Fields whose value is stored as it is shown bind to the
 * record itself. The number format, the delay and its unit bind to the model, because its setters
 * convert them: picking format 2 writes two separators, and 2 with "Days" writes 2880 minutes.
 */
function fieldsOf(settings: UserModel) {
  const { user } = settings;
  return (
    <>
      <Field
        type="vexo-image"
        bind={[user, "photoUrl"]}
        imageMaxWidth={PHOTO_SIZE}
        imageMaxHeight={PHOTO_SIZE}
        emptyGlyph="user"
      />
      <Field type="textfield" label="Name" bind={[user, "name"]} allowBlank={false} />
      <Field
        type="combo"
        label="Country"
        bind={[user, "country"]}
        items={Data.countries}
        valueField="v"
        forceSelection
      />
      <Field
        type="combo"
        label="Preferred Language"
        bind={[user, "locale"]}
        store={Languages}
        valueField="code"
        displayField="description"
        emptyText="English"
        forceSelection
      />
      <Field
        type="combo"
        label="Number Format"
        bind={[settings, "numberFormat"]}
        items={numberFormats}
        valueField="id"
        displayField="name"
        emptyText="0,000.00"
        editable={false}
      />
      <fieldset className="user-settings-reminder">
        <legend>{REMINDER}</legend>
        <Field
          type="numberfield"
          ariaLabel={REMINDER}
          bind={[settings, "delay"]}
          minValue={0}
          emptyText="No reminder"
        />
        <Field
          type="combo"
          ariaLabel="Unit"
          bind={[settings, "delayUnit"]}
          items={delayUnits}
          valueField="minutes"
          displayField="name"
          emptyText="Hours"
          editable={false}
        />
      </fieldset>
      <Field
        type="checkbox"
        boxLabel="Search By QR Code Scanning (Mobile Only)"
        bind={[user, "enableCodeScan"]}
      />
      <Field
        type="checkbox"
        boxLabel="Save Photos To Album (Mobile Only)"
        bind={[user, "saveToPhotoAlbum"]}
      />
    </>
  );
}
