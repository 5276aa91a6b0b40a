/*
 * Draws fields in a real browser and works them by mouse and keyboard, for behaviour that hangs on
 * focus, layout and the browser's own events. A test finds its field by the label and checks the
 * input, the page around it or the model that the field is bound to. Expectations that are awaited
 * try again until the page has caught up; plain ones look once, so they come after something
 * awaited. Two tests swap the shared clock for a manual one and have to put it back.
 */
import { observable } from "mobx";
import { observer } from "mobx-react-lite";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { ManualClock, setClock } from "../../base/dates/clock";
import { text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { reveal } from "../reveal";
import { draw } from "../testing/draw";
import { Tips } from "../tips/Tips";
import { Field, FormOfFields } from "./Field";
import { FieldForm } from "./FieldForm";

class Tag extends record({ name: text("") }) {}
/**
 * Observable, so that a change made outside the field is drawn, too.
 */
class Model {
  @observable accessor name = "Ann";
}

test("a field shows and changes a record and a model", async () => {
  const tag = new Tag({ name: "red" });
  const model = new Model();
  draw(
    <>
      <Field type="textfield" label="Tag" bind={[tag, "name"]} />
      <Field type="textfield" label="Name" bind={[model, "name"]} allowBlank={false} />
    </>,
  );
  await page.getByLabelText("Tag").fill("blue");
  // Leaving the field makes the text count without waiting for a pause.
  await userEvent.keyboard("{Tab}");
  expect([tag.name, tag.isChanged]).toEqual(["blue", true]);

  // Now the other direction: the model changes, and the input has to follow.
  model.name = "Bob";
  await expect.element(page.getByLabelText("Name")).toHaveValue("Bob");
  await page.getByLabelText("Name").fill("");
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByText("Required")).toBeVisible();
  // The error is only shown. It doesn't keep the empty text from the model.
  expect(model.name).toBe("");
});

test("a form of fields goes to the first that is wrong", async () => {
  const form = new FieldForm();
  draw(
    <FormOfFields value={form}>
      <Field type="textfield" label="Name" allowBlank={false} />
      <Field type="textfield" label="City" allowBlank={false} />
    </FormOfFields>,
  );
  // validate looks once and doesn't wait, so the fields have to be on the page before it is
  // called.
  await expect.element(page.getByLabelText("Name")).toBeVisible();
  expect(form.validate()).toBe(false);
  await expect.element(page.getByLabelText("Name")).toHaveFocus();

  // The focus is still in Name when validate runs again. What was just filled in must count by
  // then, or the form would stop at Name once more.
  await page.getByLabelText("Name").fill("Bob");
  expect(form.validate()).toBe(false);
  await expect.element(page.getByLabelText("City")).toHaveFocus();
});

test("what is typed into a number takes its place, though it was shown in another form before", async () => {
  draw(<Field type="numberfield" label="Pieces" value={8} format="0.00" />);
  await expect.element(page.getByLabelText("Pieces")).toHaveValue("8.00");
  // The first Tab enters the field and selects its text. If that selection were lost when the
  // field shows the number in another form, the 5 would join the 8 instead of replacing it.
  await userEvent.keyboard("{Tab}5{Tab}");
  await expect.element(page.getByLabelText("Pieces")).toHaveValue("5.00");
});

test.each([
  ["numberfield", { format: "0,000.00" }, "1234.5", "7.5", "7.50"],
  ["datefield", {}, "1 mar 2026", "2 apr 2026", "02 Apr 2026"],
] as const)("undo and redo leave the value of a %s whole", async (type, settings, first, second, shown) => {
  draw(<Field type={type} label="Value" {...settings} />);
  const input = page.getByLabelText("Value");
  for (const text of [first, second]) {
    await input.click();
    // Selecting everything first makes the second text replace the first, so the browser has steps
    // to undo.
    await userEvent.keyboard(`{Control>}a{/Control}${text}{Tab}`);
  }
  await input.click();
  // Two steps back and two forward end where they began, so the second text must be there again,
  // read and formatted as before.
  await userEvent.keyboard("{Control>}zz{Shift>}zz{/Shift}{/Control}{Tab}");
  await expect.element(input).toHaveValue(shown);
});

test("a click into an empty time enters the present one, which gives way to what is typed", async () => {
  draw(<Field type="timefield" label="Start" proposesNow />);
  // Entering by Tab only proposes the time: it stands in the placeholder, which contains a colon,
  // while the value stays empty.
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByPlaceholder(":")).toHaveValue("");
  await page.getByLabelText("Start").click();
  // The real clock runs here, so just the form of the time can be checked.
  await expect.element(page.getByLabelText("Start")).toHaveValue(expect.stringMatching(/^\d\d:\d\d$/));
  // No colon is needed: 0930 is read as 09:30. Had the proposed time not given way, the digits
  // would have been added to it.
  await userEvent.keyboard("0930{Tab}");
  await expect.element(page.getByLabelText("Start")).toHaveValue("09:30");
});

test.each(["", "Ann"])(
  "a press into %j that ends beside the field leaves the next press alone",
  async (value) => {
    draw(
      <>
        <Field type="textfield" label="Name" value={value} selectOnFocus />
        <p>Beside</p>
      </>,
    );
    const input = page.getByLabelText("Name");
    await userEvent.dragAndDrop(input, page.getByText("Beside")); // a text is dragged: no mouseup follows
    // The window hears a mouseup after the elements below it, so the event shows whether one of
    // them cancelled it. The listener must be there before the click.
    const released = new Promise<MouseEvent>((resolve) =>
      window.addEventListener("mouseup", resolve, { once: true }),
    );
    await input.click();
    // If the field still waited for the end of the first press, it would take this mouseup for it
    // and cancel it.
    expect((await released).defaultPrevented).toBe(false);
  },
);

test("a button that is pressed gets the click, though the field that this leaves moves it away", async () => {
  setClock(new ManualClock()); // the text counts once the field is left
  const model = new Model();
  const press = vi.fn();
  // Pressing the button takes the focus from the field, the name becomes Bob, and the button moves
  // down by 100 pixels between mousedown and mouseup. The browser alone would then send the button
  // no click, as the mouse is released beside it.
  const Rest = observer(() => (
    <div style={{ paddingTop: model.name === "Ann" ? 0 : 100 }}>
      <button type="button" onClick={() => press(model.name)}>
        Go
      </button>
    </div>
  ));
  draw(
    <>
      <Field type="textfield" label="Name" bind={[model, "name"]} />
      <Rest />
    </>,
  );
  await page.getByLabelText("Name").fill("Bob");
  await page.getByRole("button").click();
  // Put back before the expectation, which could throw and leave the manual clock to later tests.
  setClock();
  // Exactly one call, and with the new name: the text counted before the click arrived.
  expect(press.mock.calls).toEqual([["Bob"]]);
});

test("the last of several answers that are pressed holds", async () => {
  const items = ["Passed", "Failed"].map((boxLabel) => ({ boxLabel, keyName: boxLabel }));
  draw(<Field type="radiogroup" fieldLabel="Result" items={items} />);
  // Going back to the first answer shows that an earlier choice can be made again.
  for (const name of ["Passed", "Failed", "Passed"]) {
    await page.getByRole("radio", { name }).click();
    await expect.element(page.getByRole("radio", { name })).toBeChecked();
  }
});

test("one Tab leaves a question open, and goes on to the next", async () => {
  const items = ["Yes", "No"].map((boxLabel) => ({ boxLabel, keyName: boxLabel }));
  draw(
    ["Clean", "Dry", "Whole"].map((label) => <Field key={label} type="radiogroup" {...{ label, items }} />),
  );
  // The second Tab passes Clean without an answer. The space ticks Yes for Dry, and the arrow
  // moves from Yes to No for Whole, which ticks it.
  await userEvent.keyboard("{Tab}{Tab} {Tab}{ArrowDown}");
  const answers = page.getByRole("radio").elements() as HTMLInputElement[];
  expect(answers.map(({ checked }) => checked)).toEqual([false, false, true, false, false, true]);
});

test.each([
  [true, "France"],
  [false, "VIET NAMFrance"],
])(
  "where only the list counts (%j), what is typed after a click replaces the name",
  async (forceSelection, typed) => {
    const items = [{ t: "VIET NAM" }, { t: "France" }];
    draw(
      <Field type="combo" label="Country" items={items} value="VIET NAM" forceSelection={forceSelection} />,
    );
    const input = page.getByLabelText("Country");
    // The second click comes when the field already has the focus, and must not undo the selection
    // of the whole name. Without forceSelection, the clicks leave the caret behind the name, so
    // France is added to it.
    for (const _click of ["the first", "the next"]) await input.click();
    await userEvent.keyboard("France");
    await expect.element(input).toHaveValue(typed);
  },
);

test("the arrow opens a list that also opens with the focus", async () => {
  draw(<Field type="combo" label="Country" items={[{ t: "France" }]} openOnFocus />);
  // This press also brings the focus, which opens the list by itself. The arrow must not take that
  // list for one to be closed; only the next press closes it.
  await page.getByRole("button", { name: "Open" }).click();
  await expect.element(page.getByRole("option", { name: "France" })).toBeInTheDocument();
  await page.getByRole("button", { name: "Open" }).click();
  await expect.element(page.getByRole("option", { name: "France" })).not.toBeInTheDocument();
});

test("what is typed counts while another window has the focus, of which the browser says nothing", async () => {
  // In the capture phase, the window comes before everything on the page, so nobody else hears of
  // the focus. React, too, learns of it through focusin.
  const silence = (event: Event) => event.stopPropagation();
  window.addEventListener("focusin", silence, { capture: true });
  // The capture flag has to be the same as when the listener was added, or it would stay for later
  // tests.
  onTestFinished(() => window.removeEventListener("focusin", silence, { capture: true }));
  draw(<Field type="numberfield" label="Length" format="0.00" />);
  const input = page.getByLabelText("Length");
  await expect.element(input).toBeInTheDocument();
  (input.element() as HTMLElement).focus();
  await userEvent.keyboard("12.5");
  // Not 12.50: the format must not rewrite a text while it is being typed.
  await expect.element(input).toHaveValue("12.5");
});

test("a long list draws what is in view, follows the keyboard and leaves the focus in the field", async () => {
  const items = Array.from({ length: 5000 }, (_, index) => ({ t: `Item ${index}` }));
  const model = new Model();
  draw(<Field type="combo" label="Item" items={items} bind={[model, "name"]} />);
  const input = page.getByLabelText("Item");
  await input.fill("item 42");
  await expect.element(page.getByRole("option", { name: "Item 42", exact: true })).toBeVisible();
  // 111 items match: 42, 420 to 429 and 4200 to 4299. Fewer than 60 elements show that the rest
  // isn't drawn.
  expect(document.querySelectorAll("[role=option]").length).toBeLessThan(60);
  // Item 4209 is the 21st match. The keys move the list towards it before it is clicked.
  await userEvent.keyboard("{PageDown}{ArrowDown}");
  await page.getByRole("option", { name: "Item 4209", exact: true }).click();
  // A click on an option would normally take the focus away from the input.
  await expect.element(input).toHaveFocus();
  await expect.element(page.getByRole("listbox")).not.toBeInTheDocument();
  expect(model.name).toBe("Item 4209");
});

test("a list stays open when its own focus or pick moves the page, and closes when the page is scrolled", async () => {
  draw(
    <div style={{ width: 200, overflow: "auto" }}>
      <div style={{ width: 600, paddingLeft: 300 }}>
        <Field type="combo" label="Country" items={[{ t: "France" }]} openOnFocus />
      </div>
    </div>,
  );
  const field = page.getByLabelText("Country");
  await expect.element(field).toBeInTheDocument();
  // The field begins 300 pixels into a box that is 200 wide, so the focus itself scrolls the box
  // while the list opens.
  (field.element() as HTMLElement).focus();
  // Scroll events come with the frames. That a list stays open can't be awaited, so a few frames
  // have to pass before looking.
  const frames = async () => {
    for (let count = 0; count < 5; count++) await new Promise(requestAnimationFrame);
  };
  await frames();
  const around = field.element().closest("div[style*=overflow]");
  around?.scrollBy(-5, 0); // as when a pick makes the page shorter
  await frames();
  await expect.element(page.getByRole("option", { name: "France" })).toBeVisible();
  // Unlike the 5 pixels before, this carries the field far from where its list opened.
  around?.scrollTo(0, 0);
  await expect.element(page.getByRole("option")).not.toBeInTheDocument();
});

test("a press on a tag leaves the focus in its field, and what is typed there", async () => {
  draw(<Field type="tagfield" label="Countries" items={[{ t: "France" }]} value={["Peru"]} />);
  const field = page.getByLabelText("Countries");
  await field.fill("Fr");
  // Peru is not among the items and is still shown as a tag. A press on it would usually take the
  // focus from the input, and with it the unfinished text.
  await page.getByText("Peru").click();
  await expect.element(field).toHaveFocus();
  await expect.element(field).toHaveValue("Fr");
});

test("who is led to a field with tags writes beside them: a space would remove the first", async () => {
  draw(<Field type="tagfield" label="Colours" items={[{ t: "Navy Blue" }]} value={["Black"]} />);
  const field = page.getByLabelText("Colours");
  // reveal gets the whole frame and has to find the input in it, although the tags come first.
  reveal(field.element().closest<HTMLElement>(".field")!, { takesFocus: true });
  await expect.element(field).toHaveFocus();
});

test("an open list stays under the finger while the field above it grows by what is ticked", async () => {
  const items = ["Black", "Blue", "Blue Dark", "White"].map((t) => ({ t }));
  // The narrow width makes the tags wrap, so the box grows as items are ticked.
  draw(<Field type="tagfield" label="Colours" items={items} width="200px" />);
  const box = page.getByLabelText("Colours");
  await box.click();
  await expect.element(page.getByRole("option").first()).toBeVisible();
  const height = () => box.element().closest(".field-box")!.getBoundingClientRect().height;
  const topOfLast = () => page.getByRole("option").last().element().getBoundingClientRect().top;
  // Measured before the first tick, to compare with afterwards.
  const [lowest, last] = [height(), topOfLast()];
  for (const { t } of items) await page.getByRole("option", { name: t, exact: true }).click();
  await expect.poll(height).toBeGreaterThan(lowest);
  // Exactly the same place, since a list that moved would put another item under the next press.
  expect(topOfLast()).toBe(last);

  // Typing ends the ticking: the list may move now, and has to clear the field that has grown.
  await userEvent.keyboard("b");
  const listTop = () => page.getByRole("option").first().element().getBoundingClientRect().top;
  await expect.poll(listTop).toBeGreaterThanOrEqual(box.element().getBoundingClientRect().bottom);
});

test("however many tags fit into a line, none below it is empty", async () => {
  // From 100 to 188 pixels in steps of 8, so that the three tags fill their lines differently.
  const widths = Array.from({ length: 12 }, (_, step) => 100 + 8 * step);
  const labelOf = (width: number) => `Sizes ${width}`;
  draw(
    widths.map((width) => (
      <Field
        key={labelOf(width)}
        type="tagfield"
        label={labelOf(width)}
        width={`${width}px`}
        value={["30", "32", "34"]}
      />
    )),
  );
  await expect.element(page.getByLabelText(labelOf(100))).toBeInTheDocument();
  for (const width of widths) {
    const input = page.getByLabelText(labelOf(width)).element();
    const lastTag = input.previousElementSibling!.getBoundingClientRect();
    // The input follows the last tag. If its top lies above that tag's bottom, both share a line;
    // the label tells which width failed.
    expect(input.getBoundingClientRect().top, labelOf(width)).toBeLessThan(lastTag.bottom);
  }
});

test("a field that grows has room for its longest item, or only for its text", async () => {
  const items = [{ t: "No" }, { t: "Only after the second inspection of the same day" }];
  const settings = { type: "combo", items, value: "No", grow: true } as const;
  draw(
    <>
      <Field {...settings} label="All" />
      <Field {...settings} label="Own" growToLongestValue={false} />
    </>,
  );
  const widthOf = (label: string) => page.getByLabelText(label).element().getBoundingClientRect().width;
  await expect.element(page.getByLabelText("All")).toBeVisible();
  // Both fields show "No". The first is wide because of an item that isn't chosen, the second
  // takes just what its own text needs.
  expect(widthOf("All")).toBeGreaterThan(250);
  expect(widthOf("Own")).toBeLessThan(60);
});

test("on a phone, the widest label leaves room to type", async () => {
  // Noted first, as the size of the page outlasts the test and has to be restored.
  const [width, height] = [innerWidth, innerHeight];
  onTestFinished(() => page.viewport(width, height));
  await page.viewport(390, 844);
  const labelled = { type: "textfield", label: "Is there a procedure for the calibration?" } as const;
  draw(
    [420, 300, 100, -120].map((labelWidth) => (
      <Field key={`${labelWidth}`} {...labelled} labelAlign="left" labelWidth={labelWidth} />
    )),
  );
  const hasRoom = (input: Element) => {
    const { left, right } = input.getBoundingClientRect();
    // The input must end within the page and keep more than 100 pixels for the text.
    return right <= 390 && right - left > 100;
  };
  const inputs = () => page.getByRole("textbox").elements().map(hasRoom);
  await expect.poll(inputs).toEqual([true, true, true, true]);
});

test("a calendar opens at the field, and a day is picked by a click", async () => {
  const model = observable({ day: new Date(2024, 1, 10) as Date | null }, {}, { deep: false });
  draw(<Field type="datefield" label="Day" bind={[model, "day"]} />);
  await page.getByRole("button", { name: "Open" }).click();
  await page.getByRole("button", { name: "Next month" }).click();
  // The name also matches 11, 21 and 31 March, hence the first of them.
  await page.getByRole("button", { name: "1 March 2024" }).first().click();
  await expect.element(page.getByLabelText("Day")).toHaveValue("01 Mar 2024");
  // The model gets a date at the beginning of the day, not the shown text. Months count from 0, so
  // 2 is March.
  expect(model.day).toEqual(new Date(2024, 2, 1));
});

test("a text area grows with its text and is never higher than it may be", async () => {
  draw(<Field type="textarea" label="Notes" growMin={50} growMax={120} />);
  const input = page.getByLabelText("Notes");
  const heights: number[] = [];
  for (const lines of [1, 4, 40]) {
    // Without trim, the last line break would add an empty line to the count.
    await input.fill("line\n".repeat(lines).trim());
    heights.push(input.element().getBoundingClientRect().height);
  }
  expect(heights[0]).toBeLessThan(52);
  expect(heights[1]).toBeGreaterThan(heights[0]);
  // Forty lines need far more than the 120 pixels of growMax. The 2 pixels on top leave room for
  // rounding, as with growMin above.
  expect(heights[2]).toBeLessThan(122);
});

test("text from a document keeps its formatting and nothing that acts", async () => {
  const markup = `<b>Bold</b><img src=x onerror="window.hit = 1"><a href="javascript:alert(1)">link</a>
    <i style="position: fixed; color: red">red</i><script>window.hit = 1</script>`;
  draw(<Field type="displayfield" value={markup} />);
  await expect.element(page.getByText("Bold")).toBeVisible();
  const shown = document.querySelector("output") as HTMLElement;
  // The link's text may stay, but not its address, nor a picture or script.
  expect(shown.querySelector("img, script, [onerror], [href]")).toBe(null);
  // A style is filtered by its properties: the colour stays, while the position, which could lay
  // the text over the page, goes.
  expect(shown.querySelector("i")?.getAttribute("style")).toBe("color: red;");
});

test("neither a label nor a shown value brings a form, a style sheet, a picture or a tip of its own", async () => {
  const markup = `<b data-tip-markup="<img src=x>">Weight</b><form><input type="password"></form>
    <style>body { display: none }</style><img src="https://other.example/a.png">`;
  // The same markup is given twice because label and value are drawn in different places, and both
  // have to leave these things out.
  draw(<Field type="displayfield" label={markup} value={markup} />);
  await expect.element(page.getByText("Weight").first()).toBeVisible();
  expect(document.querySelector(".field :is(form, input, style, img, [data-tip-markup])")).toBe(null);
});

test("the tip with a field's error doesn't cover the list that a press has opened", async () => {
  // With a manual clock, the wait before a tip ends just when the test says so.
  const clock = new ManualClock();
  setClock(clock);
  draw(
    <>
      <Field
        type="combo"
        label="Severity"
        items={[{ t: "Major" }, { t: "Minor" }]}
        allowBlank={false}
        msgTarget="qtip"
      />
      <Tips />
    </>,
  );
  // Typing and then deleting leaves a required field empty, so it has an error to show in a tip.
  await page.getByLabelText("Severity").fill("x");
  await userEvent.keyboard("{Control>}a{/Control}{Delete}{Tab}");
  await page.getByRole("button", { name: "Open" }).click();
  await clock.advance(500);
  await expect.element(page.getByRole("option", { name: "Major" })).toBeVisible();
  // Half a second has passed with the pointer on the field. The list is seen first, so this single
  // look isn't too early.
  expect(page.getByRole("tooltip").elements()).toEqual([]);
  setClock();
});

test("who points at a value that can't be edited, and is too long for its field, reads the whole", async () => {
  const inspector = "Ingrid Solberg <ingrid@vexo.example>";
  // At 160 pixels, the end of the text is cut off.
  draw(<Field type="combo" label="Inspector" value={inspector} readOnly width={160} />);
  await page.getByLabelText("Inspector").hover();
  await expect.element(page.getByRole("tooltip")).toHaveTextContent(inspector);
});

test("by keyboard alone, one gets a field's help, hears its error, and the day that one goes to in a calendar", async () => {
  draw(
    <>
      <Field type="textfield" label="Order" />
      <Field type="datefield" label="Due" tooltip="When it ships" msgTarget="qtip" value="2026-05-15" />
    </>,
  );
  await page.getByLabelText("Order").click();
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByRole("tooltip")).toHaveTextContent("When it ships");
  // The calendar opens at the field's value, Friday, 15 May, and the arrow goes one day on. The
  // focus stays in the input, so a screen reader learns of the day through the live region.
  await userEvent.keyboard("{ArrowDown}{ArrowRight}");
  await expect.element(page.getByText("Saturday, 16 May 2026")).toHaveAttribute("aria-live", "polite");
  // Escape leaves the calendar without picking, and "soon" is no date, so leaving the field gives
  // it an error.
  await userEvent.keyboard("{Escape}soon{Shift>}{Tab}{/Shift}");
  // The error comes first and the help after it, on a line of its own.
  const description = expect.stringMatching(/^This is no date.*\nWhen it ships$/);
  await expect.poll(() => page.getByLabelText("Due").element().ariaDescription).toEqual(description);
});

test("a tree draws its lines by their template, and fills a page below the given width", async () => {
  // The limit is one pixel above the window's width, so the window counts as narrow. The
  // template's own tags are markup, while tags in an item's text are shown as text, and a name
  // that the item lacks leaves nothing.
  draw(
    <Field
      type="vexo-treecombo"
      label="Part"
      width={220}
      items={[{ t: "<i>Seam</i>", code: 7 }]}
      rowTpl="<b>{code}</b> {t}{absent}"
      maxWindowWidthToStretchPicker={window.innerWidth + 1}
    />,
  );
  await page.getByLabelText("Part").click();
  await userEvent.keyboard("{ArrowDown}");
  const line = page.getByRole("treeitem");
  await expect.element(line).toHaveTextContent("7 <i>Seam</i>");
  expect(line.element().querySelector("b")?.textContent).toBe("7");
  // Far wider than the field's 220 pixels: the picker takes the page's width, less a small margin.
  await expect.poll(() => line.element().clientWidth).toBeGreaterThan(window.innerWidth - 40);
});
