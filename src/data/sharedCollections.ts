// The collections that the whole application shares. Importing them makes them, each under its id.
import "./attachmentTypes/AttachmentTypes";
import "./dataViews/DataViewLists";
import "./documents/Forms";
import "./downloads/Downloads";
import "./filters/FormFilters";
import "./formGroups/FormGroups";
import "./languages/Languages";
import "./lists/Lists";
import "./notifications/Notifications";
import "./partners/Partners";
import "./remoteForms/FormsRemote";
import "./remoteForms/FormsRemoteChildren";
import "./roles/Roles";
import "./tags/Tags";
import "./taskEvents/TaskEventTypes";
import "./templates/Templates";
import "./users/UserProfiles";
