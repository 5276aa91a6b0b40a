import Tab from "@mui/material/Tab";
import Tabs from "@mui/material/Tabs";
import { observer } from "mobx-react-lite";
import { BrandLogo } from "../core/settings/BrandLogo";
import { classNames } from "../ui/classNames";
import { Cards } from "../ui/layouts/Cards";
import { pageSize } from "../ui/pageSize";
import { Screen, view } from "../ui/screens";
import { PortalController } from "./PortalController";
import { PortalTools } from "./PortalTools";
import { portalTabs, type TabAlias, tabAliases } from "./portalTabs";
import "./portal.css";

export default view(PortalController, (portal: PortalController) => {
  const tabs = portalTabs(portal);
  const { activeTab } = portal.model;
  const shown = tabAliases.filter((alias) => tabs[alias].isShown);
  return (
    <div className={classNames("portal", navigationClass(pageSize.width))}>
      <header>
        <div className="portal-title">
          <BrandLogo height={32} />
        </div>
        <Tabs
          aria-label="Portal"
          variant="scrollable"
          scrollButtons={false}
          value={shown.some((alias) => alias === activeTab) && activeTab}
          onChange={(_, alias: TabAlias) => portal.switchTab(alias)}
        >
          {shown.map((alias) => (
            <Tab key={alias} id={buttonOf(alias)} value={alias} label={tabs[alias].text} />
          ))}
        </Tabs>
        <PortalTools portal={portal} />
      </header>
      <div className="portal-body">
        <Cards
          cards={tabAliases.map((id) => ({ id, content: tabs[id].content }))}
          active={activeTab}
          labelledBy={buttonOf}
        />
        <Inbox portal={portal} />
      </div>
    </div>
  );
});

/** Floats at the right edge. It is there while hidden, too: it keeps the notifications coming. */
const Inbox = observer(({ portal }: { portal: PortalController }) => (
  <aside className="portal-inbox" hidden={!portal.model.isInboxShown}>
    <Screen
      alias="vexo-inbox"
      inputs={{ goto: portal.goto, hide: () => portal.toggleInbox(false) }}
      parent={portal}
    />
  </aside>
));

function buttonOf(alias: string): string {
  return `${alias}-tab`;
}

function navigationClass(width: number): string | undefined {
  if (width < 460) return "narrow-main-navigation";
  return width < 850 ? "midsize-main-navigation" : undefined;
}
