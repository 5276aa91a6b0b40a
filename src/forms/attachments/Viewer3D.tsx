/*
 * Shows a 3D model over the full screen, once the library that draws it is there. The constructor
 * starts loading, and `isReady` then lets the element appear. If the library or the model fails to
 * load, the user gets a message and the window ends.
 */
import { observable } from "mobx";
import { ModelViewer } from "../../platform/ModelViewer";
import { type AnyController, ViewController, view } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { Window } from "../../ui/windows/Window";
import "./attachments.css";

export class Viewer3DController extends ViewController<{ src: string }> {
  @observable accessor isReady = false;

  constructor(inputs: { src: string }, parent?: AnyController) {
    super(inputs, parent);
    // Not awaited, as a constructor can't wait; `#load` turns a failure into a message itself.
    void this.#load();
  }

  async #load(): Promise<void> {
    try {
      await this.underMask(() => ModelViewer.ensureLibrary());
      this.isReady = true;
    } catch {
      this.#giveUp("Failed to load Model Viewer.");
    }
  }

  /**
   * An arrow function keeps `this` when the element calls it as a bare handler.
   */
  onModelError = () => this.#giveUp("Failed to load the 3D model.");

  #giveUp(reason: string): void {
    UI.ghostMsg(reason);
    this.end();
  }
}

/** Shows a 3D model, to be turned and looked at from all sides. */
export default view(Viewer3DController, (viewer) => (
  <Window title="3D Viewer" fullScreen onClose={() => viewer.close()} bodyStyle={{ padding: 0 }}>
    {viewer.isReady && (
      <model-viewer
        src={viewer.inputs.src}
        shadow-intensity="1"
        camera-controls=""
        touch-action="pan-y"
        className="model-viewer"
        onerror={viewer.onModelError}
      />
    )}
  </Window>
));

/**
 * React's types don't know this element, and without the declaration its tag above wouldn't
 * compile.
 */
declare module "react" {
  namespace JSX {
    interface IntrinsicElements {
      "model-viewer": HTMLAttributes<HTMLElement> & {
        src: string;
        "shadow-intensity": string;
        "camera-controls": "";
        "touch-action": string;
        onerror(): void;
      };
    }
  }
}
