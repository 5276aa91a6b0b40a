/*
 * Times the task grid, the timeline and the people picker, each beside a bare counterpart that
 * shows what the same data costs without the extras. Both sides draw into roots of their own
 * through `open`, change through `drawNow`, which returns once React has rendered and the browser
 * has done the layout, and go away through `close`. The tasks and people are computed once for the
 * whole file, and the global `store` is filled before the first test. Tests that measure a change
 * keep both views open at the same time.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { runInAction } from "mobx";
import { type ReactNode, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { expect, test } from "vitest";
import { Collection } from "../../src/base/records/Collection";
import { record } from "../../src/base/records/record";
import { AppRoot } from "../../src/embedded/AppRoot";
import { UsersSelect } from "../../src/embedded/controls/UsersSelect";
import type { StoredTask } from "../../src/embedded/records/Task";
import { formatTasks } from "../../src/embedded/services/TaskService";
import { store } from "../../src/embedded/store/store";
import { createTaskGrid, TaskGrid } from "../../src/tasks/grid/TaskGrid";
import { startOf, sundayOf, today } from "../../src/tasks/scheduler/days";
import { SchedulerModel } from "../../src/tasks/scheduler/SchedulerModel";
import { Timeline } from "../../src/tasks/scheduler/timeline/Timeline";
import { DAY_WIDTH } from "../../src/tasks/scheduler/timeline/TimelineModel";
import { GridModel } from "../../src/ui/grid/GridModel";
import { Grid } from "../../src/ui/grid/view/Grid";
import { painted } from "../../src/ui/painted";
import { compare } from "../compare";

const TENANT_ID = "own";
/**
 * A day is a whole number here, counted from 1970 as `leftOf` does below. `startOf` turns it back
 * into the time that a task stores.
 */
const firstDay = sundayOf(today());
const nothing = () => undefined;

const people = Array.from({ length: 5000 }, (_, n) => ({
  tenantId: TENANT_ID,
  userId: `u${n}`,
  name: `${["Minh", "Ingrid", "Jonas", "Clara"][n % 4]} Tester ${n}`,
}));

/**
 * Computed and not random, so that each run measures the same data. The starts spread over 83
 * days, the titles are all different but out of order, which gives the sorting some work, and the
 * two members never coincide: one is from u0 to u6, the other from u7 to u17. Task 1 is
 * "Inspection 2919", starts 37 days after `firstDay` and ends two days later.
 */
const tasks = Array.from({ length: 5000 }, (_, n): StoredTask => {
  const start = firstDay + ((n * 37) % 83);
  return {
    id: `t${n}`,
    title: `Inspection ${(n * 7919) % 5000}`,
    taskEventTypeId: "type",
    taskEventStatusId: "status",
    priority: n % 5,
    isCompleted: false,
    startAt: startOf(start),
    endAt: startOf(start + 1 + (n % 4)),
    assigneeUserId: `u${n % 200}`,
    memberIds: [`u${n % 7}`, `u${7 + (n % 11)}`],
    partners: [],
    inputFormIds: [],
    outputFormIds: [],
  };
});

store.currentUser.setUser({ tenantId: TENANT_ID });
// 200 profiles are enough, as the tasks are assigned to u0 up to u199.
store.tenantUsers.setProfiles(people.slice(0, 200));
store.taskStatuses.setTaskStatusesDict([{ id: "status", name: "Open", color: "#365AE7" }]);
store.taskTypes.setTaskTypesDict([
  { id: "type", name: "Inspection", inputTemplateIds: [], outputTemplateIds: [], taskEventStatuses: [] },
]);
store.tasks.setIsTasksCollectionLoaded(true);

test("a grid of 5,000 tasks", async () => {
  // Declares no fields of its own and keeps what it's given, so the columns below read the values
  // by name with `row.get`.
  class Plain extends record({}, { undeclared: "keep" }) {}
  const fields = [
    "taskEventTypeId",
    "title",
    "taskEventStatusId",
    "priority",
    "startAt",
    "endAt",
    "assigneeUserId",
    "memberIds",
  ];
  const bareGrid = () => {
    const source = new Collection(Plain);
    // Copies the tasks, so that the records of one grid don't share their objects with the next
    // grid or with `tasks`.
    source.loadData(tasks.map((task) => ({ ...task })));
    const columns = fields.map((id) => ({ id, text: id, width: 140, value: (row: Plain) => row.get(id) }));
    return new GridModel({ source, columns, rowHeight: 52 });
  };
  // Fills the store anew with each call, so the formatting of the tasks counts towards the
  // opening, as the loading of the collection does in `bareGrid`.
  const taskGrid = () => {
    store.tasks.setTasks(formatTasks(tasks));
    return createTaskGrid({
      selectedId: nothing,
      onRowClick: nothing,
      onDeselect: nothing,
      onAfterFilterModelChange: nothing,
    });
  };
  await compare("Open, from the server's JSON", {
    "bare shared grid": async () => close(await open(<Grid grid={bareGrid()} />)),
    "task grid": async () => close(await open(<TaskGrid grid={taskGrid()} />)),
  });

  // From here on the same two grids stay open, so the rounds below time the sorting and redrawing
  // without the building of a grid.
  const [bare, own] = [bareGrid(), taskGrid()];
  const views = [await open(<Grid grid={bare} />), await open(<TaskGrid grid={own} />)];
  await compare("Sort by title", {
    "bare shared grid": () => drawNow(() => bare.sort(bare.columns.shown[1])),
    "task grid": () => drawNow(() => own.shared.sort(own.shared.columns.shown[1])),
  });
  views.forEach(close);
});

test("a timeline of 200 people and 2,000 bars", async () => {
  // With 200 assignees in turn, these 2,000 tasks make ten bars a person.
  const planned = tasks.slice(0, 2000);
  const timelineOf = () => {
    store.tasks.setTasks(formatTasks(planned));
    const page = { selectedId: undefined, isDrawerOpen: false, openTask: nothing, createTask: nothing };
    return (
      <Timeline timeline={new SchedulerModel(page).timeline} label="Tasks" heading="Name" nameWidth={240} />
    );
  };
  await compare("Open, from the server's JSON", {
    "plain boxes": async () => close(await open(<PlainBoxes tasks={planned} />)),
    timeline: async () => close(await open(timelineOf())),
  });

  const views = [await open(<PlainBoxes tasks={planned} />), await open(timelineOf())];
  // Makes sure that the timeline has really drawn bars. An empty one would look very fast.
  expect(document.querySelectorAll(".timeline-bar").length).toBeGreaterThan(20);
  // One counter for each view. Scrolling and moving both use it, so the moves go on from where the
  // scrolling has stopped, which does no harm as only the remainder counts.
  const turns = [0, 0];
  // Plain boxes scroll without any script: what they cost is the painting.
  const scroll = (place: number) => async () => {
    await drawNow(() => {
      // Takes the outermost element of the view as the one that scrolls, so both contents have to
      // begin with their scrolling box.
      const scroller = views[place].element.firstElementChild as Element;
      // Four weeks to the right, then four back: turns 0 to 3 add seven days each, 4 to 7 take
      // them away. However many rounds there are, the place stays within four weeks of the start.
      scroller.scrollLeft += (turns[place]++ % 8 < 4 ? 7 : -7) * DAY_WIDTH;
      // The browser sends its own scroll event only with a later frame. This one runs the
      // listeners at once, so that `drawNow` includes what they change.
      scroller.dispatchEvent(new Event("scroll"));
    });
    await painted();
  };
  await compare("Scroll by a week, up to the painted frame", {
    "plain boxes": scroll(0),
    timeline: scroll(1),
  });

  // Replaces the first task and passes on the others as the same objects, so a view that compares
  // them can skip them. The start goes through five days, and each turn differs from the one
  // before: turn 7 starts two days after `firstDay` and ends four days after it.
  const moved = <T extends StoredTask>([first, ...others]: readonly T[], turn: number) => [
    { ...first, startAt: startOf(firstDay + (turn % 5)), endAt: startOf(firstDay + (turn % 5) + 2) },
    ...others,
  ];
  await compare("Move a bar", {
    "plain boxes": () => drawNow(() => show(views[0], <PlainBoxes tasks={moved(planned, turns[0]++)} />)),
    // Takes the list from the store, where the tasks are formatted already, so this round times
    // the move and not the formatting.
    timeline: () => drawNow(() => store.tasks.setTasks(moved(store.tasks.list, turns[1]++))),
  });
  views.forEach(close);
});

test("a picker of 5,000 people", async () => {
  const chosen: string[] = [];
  const openList = async (picker: ReactNode) => {
    const view = await open(<div style={{ width: 400 }}>{picker}</div>);
    const input = view.element.querySelector("input") as HTMLInputElement;
    await drawNow(() => {
      input.focus(); // as a user's click does
      input.click();
    });
    return { view, input };
  };
  const plain = () => openList(<PlainPicker />);
  const own = () => openList(<UsersSelect label="Members" users={people} value={chosen} />);
  await compare("Open", {
    "plain windowed list": async () => close((await plain()).view),
    picker: async () => close((await own()).view),
  });

  const opened = [await plain(), await own()];
  // `PlainPicker` draws nothing with this role, so the count proves that the list of `UsersSelect`
  // is open.
  expect(document.querySelectorAll("[role=option]").length).toBeGreaterThan(10);
  const type =
    ({ input }: (typeof opened)[0]) =>
    () =>
      drawNow(() => {
        // React remembers the value that was last set on the element itself and ignores an input
        // event that brings the same one. The setter of the prototype goes past that memory. The
        // letters take turns so that the list changes each time: "m" finds 1,250 people, "i"
        // 2,500.
        Reflect.set(HTMLInputElement.prototype, "value", input.value === "m" ? "i" : "m", input);
        input.dispatchEvent(new Event("input", { bubbles: true }));
      });
  await compare("Type a letter", { "plain windowed list": type(opened[0]), picker: type(opened[1]) });
  for (const { view } of opened) close(view);
});

/** Every task as a box at its day, in its assignee's row. */
function PlainBoxes({ tasks: shown }: { tasks: readonly StoredTask[] }) {
  // Milliseconds become days since 1970, and then pixels from `firstDay`. A task that starts three
  // days after it stands at three times `DAY_WIDTH`.
  const leftOf = (time = "") => (Date.parse(time) / 86_400_000 - firstDay) * DAY_WIDTH;
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "auto" }}>
      {shown.map(({ id, title, startAt, endAt, assigneeUserId = "" }) => {
        // The row comes from the digits of the id: u12 stands at 552 pixels. Without an assignee
        // the empty text counts as 0, which is the top row.
        const place = {
          left: leftOf(startAt),
          width: leftOf(endAt) - leftOf(startAt),
          top: 46 * Number(assigneeUserId.slice(1)),
        };
        return (
          <div
            key={id}
            style={{ position: "absolute", height: 34, overflow: "hidden", background: "#365ae7", ...place }}
          >
            {title}
          </div>
        );
      })}
    </div>
  );
}

/**
 * A list that draws just the rows in sight. As long as `text` is undefined the list is closed and
 * finds nobody; a click sets it to "", which every name includes, so all 5,000 are found.
 */
function PlainPicker() {
  const [text, setText] = useState<string>();
  const scroller = useRef<HTMLDivElement>(null);
  const found = text === undefined ? [] : people.filter(({ name }) => name.toLowerCase().includes(text));
  const list = useVirtualizer({
    count: found.length,
    getScrollElement: () => scroller.current,
    // The rows are never measured, so this height alone decides where they stand: row 10 at 300
    // pixels, and 150,000 for all 5,000. About 17 fit into the 500 pixels, and `overscan` adds up
    // to eight at either end.
    estimateSize: () => 30,
    overscan: 8,
  });
  return (
    <>
      <input onClick={() => setText("")} onChange={({ target }) => setText(target.value)} />
      <div ref={scroller} style={{ height: 500, overflow: "auto" }}>
        <div style={{ position: "relative", height: list.getTotalSize() }}>
          {list.getVirtualItems().map(({ index, start }) => (
            <div key={found[index].userId} style={{ position: "absolute", top: start }}>
              <input type="checkbox" /> <span>{found[index].name.slice(0, 2)}</span> {found[index].name}
            </div>
          ))}
        </div>
      </div>
    </>
  );
}

interface View {
  root: Root;
  element: HTMLElement;
}

/**
 * The element has a fixed size, so each view lays out the same area wherever it stands in the
 * document. The view is returned once its first drawing is done.
 */
async function open(content: ReactNode): Promise<View> {
  const element = document.body.appendChild(document.createElement("div"));
  element.style.cssText = "position: fixed; left: 0; top: 0; width: 1200px; height: 700px; display: flex";
  const view = { root: createRoot(element), element };
  await drawNow(() => show(view, content));
  return view;
}

/**
 * A second call for the same view updates what is there and doesn't build it anew, which "Move a
 * bar" relies on.
 */
function show({ root }: View, content: ReactNode): void {
  root.render(<AppRoot>{content}</AppRoot>);
}

/**
 * Unmounts first, so that effects clean up while their elements are still in the document.
 */
function close({ root, element }: View): void {
  root.unmount();
  element.remove();
}

/** Up to the layout, with whatever the first drawing has set off. */
async function drawNow(change: () => void): Promise<void> {
  // `runInAction` holds back MobX reactions until the whole change is made, and `flushSync` has
  // React render before it returns. The awaited promise then lets waiting microtasks run, the
  // second flush renders what they or the effects have changed, and reading `offsetHeight` forces
  // the layout, which the browser would otherwise put off.
  flushSync(() => runInAction(change));
  await Promise.resolve();
  flushSync(nothing);
  void document.body.offsetHeight;
}
