import { Component, type ReactNode } from "react";
import { raise } from "../../base/events/raise";

interface GuardProps {
  name: string;
  /** Called once the failure is reported. */
  onError?: () => void;
  children: ReactNode;
}

/** Keeps a screen that can't be drawn from taking the page with it. */
export class Guard extends Component<GuardProps> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown): void {
    const stack = error instanceof Error ? error.stack : undefined;
    raise({ msg: String(error), sourceClass: this.props.name, stack });
    this.props.onError?.();
  }

  override render() {
    return this.state.failed ? null : this.props.children;
  }
}
