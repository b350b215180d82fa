import { Component, type ReactNode } from 'react';
import { Listeners } from '../../im/Listeners';

/** Base of all view models. The `Provider` that shows it listens; any number of views subscribe beside that. */
export class ProviderListener {
  private callback?: (done?: () => void) => void;
  private readonly followers = new Listeners<[]>();

  /** For `useModel`, and for whoever else follows this model. Returns the way to stop. */
  readonly subscribe = (changed: () => void): (() => void) => this.followers.add(changed);

  /** Draws the view again; `done` runs once the new drawing is in the document. */
  notifyListener(done?: () => void): void {
    this.callback?.(done);
    this.followers.tell();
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
