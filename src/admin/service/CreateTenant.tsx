import { view } from "../../ui/screens";
import { WizardWindow } from "../wizard/WizardWindow";
import { CreateTenantController } from "./CreateTenantController";

export default view(CreateTenantController, (creation: CreateTenantController) => (
  <WizardWindow
    title="Create New Account"
    subtitle={creation.originName && `Partner of ${creation.originName}`}
    host={creation}
    inputs={creation.wizard}
  />
));
