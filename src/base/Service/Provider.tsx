import { Component, type ReactNode } from 'react';

/** Base of all view models. It has one listener: the view that shows it. */
export class ProviderListener {
  private callback?: (done?: () => void) => void;

  /** Draws the view again; `done` runs once the new drawing is in the document. */
  notifyListener(done?: () => void): void {
    this.callback?.(done);
  }

  listen(callback?: (done?: () => void) => void): void {
    this.callback = callback;
  }

  /** Called when the view has been mounted and is about to go, to start and stop work. */
  didMount(): void {}
  didUnMount(): void {}
}

interface ProviderProps<VM extends ProviderListener> {
  create: () => VM;
  render: (vm: VM) => ReactNode;
}

/** Draws a view model, which it makes once and keeps as long as it is mounted. */
export class Provider<VM extends ProviderListener> extends Component<ProviderProps<VM>> {
  private readonly vm: VM = this.props.create();

  override componentDidMount(): void {
    this.vm.listen((done) => this.setState({}, done));
    this.vm.didMount();
  }

  override componentWillUnmount(): void {
    this.vm.listen();
    this.vm.didUnMount();
  }

  override render(): ReactNode {
    return this.props.render(this.vm);
  }
}
