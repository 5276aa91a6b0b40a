import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect, useState } from "react";
import { BrandLogo } from "../core/settings/BrandLogo";
import { Button } from "../ui/buttons/Button";
import { Field } from "../ui/fields/Field";
import { Grid } from "../ui/grid/view/Grid";
import { Tabs } from "../ui/layouts/Tabs";
import { view } from "../ui/screens";
import { useWidth } from "../ui/useWidth";
import { AccountButton } from "./AccountButton";
import { PortalController, type PortalTab } from "./PortalController";
import "./portal.css";

export default view(PortalController, (portal) => <Portal portal={portal} />);

const Portal = observer(({ portal }: { portal: PortalController }) => {
  const [element, setElement] = useState<HTMLElement | null>(null);
  const width = useWidth(element);
  useEffect(() => {
    if (width) portal.resized(width);
  }, [portal, width]);

  const lists = [
    { id: "templates", text: "New Document", content: <Grid grid={portal.templates} label="Templates" /> },
    { id: "device", text: "On This Device", content: <Grid grid={portal.device} label="On this device" /> },
    { id: "server", text: "Documents", content: <ServerList portal={portal} /> },
  ];
  return (
    <div ref={setElement} className="portal">
      <header>
        <BrandLogo height={28} />
        <AccountButton portal={portal} />
      </header>
      {portal.inherited("isSmallScreen") ? (
        <Tabs
          label="Lists"
          pages={lists}
          active={portal.tab}
          onActivate={(tab) => portal.showTab(tab as PortalTab)}
        />
      ) : (
        <main className="portal-lists">
          {lists.map(({ id, text, content }) => (
            <List key={id} id={id} title={text}>
              {content}
            </List>
          ))}
        </main>
      )}
    </div>
  );
});

function List({ id, title, children }: { id: string; title: string; children: ReactNode }) {
  return (
    <section className={`portal-list portal-${id}`} aria-label={title}>
      <h2>{title}</h2>
      {children}
    </section>
  );
}

const ServerList = observer(({ portal }: { portal: PortalController }) => (
  <div className="portal-server-list">
    <div className="portal-search">
      <Field
        type="searchfield"
        emptyText="Search documents"
        value={portal.search}
        onChange={(text) => portal.find(text)}
      />
      {portal.onlyForms && <Button onClick={() => portal.showAll()}>Show All</Button>}
    </div>
    <Grid grid={portal.server} label="Documents" />
  </div>
));
