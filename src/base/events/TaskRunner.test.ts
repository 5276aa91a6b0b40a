/*
 * Checks how tasks and runs are shared, ordered, replaced and failed, with callbacks that return
 * or count something simple so that the results show what ran.
 */
import { expect, test, vi } from "vitest";
import { type Task, TaskRunner } from "./TaskRunner";

test("callers share a run that is under way, and a later one gets its own", async () => {
  const runner = new TaskRunner();
  let runs = 0;
  const load = () => runner.share("load", async () => ++runs);
  // Both calls are made before either is awaited, so they meet in one run and the counter stops at
  // 1.
  expect(await Promise.all([load(), load()])).toEqual([1, 1]);
  expect(await load()).toBe(2);
});

test.each<[string, Omit<Task, "callback">[], number[]]>([
  ["equal priorities keep their order", [{}, {}], [0, 1]],
  ["a higher priority goes first", [{}, { priority: 2 }], [1, 0]],
  ["a main task goes before a higher priority", [{ priority: 2 }, { main: true }], [1, 0]],
  ["a main task replaces later ones of its id", [{ id: "a", main: true }, { id: "a" }], [0]],
  ["but not earlier ones", [{ id: "a" }, { id: "a", main: true }], [0, 1]],
])("%s", async (_rule, tasks, order) => {
  const runner = new TaskRunner();
  // Each callback returns its place in the list: [1, 0] means that the second task's result comes
  // first, and [0] that the second gave none.
  for (const [index, task] of tasks.entries()) runner.add({ ...task, callback: () => index });
  expect(await runner.runAll()).toEqual(order);
});

test("a task that throws fails its run, and the others of its group still run", async () => {
  const runner = new TaskRunner();
  const [later, other] = [vi.fn(), vi.fn()];
  runner.add({ group: "g", callback: () => Promise.reject("broken") });
  runner.add({ group: "g", callback: later });
  runner.add({ callback: other });
  // The run rejects with a list of reasons, not with the bare one.
  await expect(runner.runByGroup("g")).rejects.toEqual(["broken"]);
  expect([later.mock.calls.length, other.mock.calls.length]).toEqual([1, 0]);
});
