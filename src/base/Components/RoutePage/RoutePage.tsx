import { Button } from 'antd';
import { Component, type KeyboardEvent, type ReactElement, type ReactNode } from 'react';
import type { RouteContext, RouteContextOptions } from '../../Service/Route';
import { leaving } from '../../Service/unsent';
import { isStepBack } from '../../Utils/isStepBack';
import { Guard } from '../Look/Guard';
import { IconButton } from '../Look/IconButton';
import { ZRViewQueue } from '../ViewQueue/ZRViewQueue';
import './routePage.css';

interface RoutePageProps {
  title?: ReactNode;
  onClose?: () => void;
  render: (context: RouteContext) => ReactNode;
}

interface SubPage {
  config?: RouteContextOptions;
  /** Asks only about what has been filled in since the page was opened. */
  leave: ReturnType<typeof leaving>;
}

interface RoutePageState {
  /** The top one last. */
  subPages: SubPage[];
  finishButtonLoading: boolean;
  finishButtonDisable: boolean;
}

/** A settings-like page with a header and sub-pages of its own. It is the context that its sections get. */
export class RoutePage extends Component<RoutePageProps, RoutePageState> implements RouteContext {
  override state: RoutePageState = {
    subPages: [],
    finishButtonLoading: false,
    finishButtonDisable: false,
  };
  private queue?: ZRViewQueue;
  private data: unknown;
  private mounted = false;
  /** The state's list without the delay until the next drawing. */
  private subPages: SubPage[] = [];

  override componentDidMount() {
    this.mounted = true;
  }

  override componentWillUnmount() {
    this.mounted = false;
  }

  push(view: ReactElement, config?: RouteContextOptions): void {
    if (!this.mounted) return;
    config?.onFinishContext?.(this);
    this.setSubPages([...this.subPages, { config, leave: leaving() }]);
    this.queue?.push(view);
  }

  pop(): void {
    const top = this.subPages.at(-1);
    if (!this.mounted || !top) return;
    if (top.config?.canPop && !top.config.canPop()) return;
    // A second press while the page is still sliding out must not leave header and pages at odds.
    if (this.queue?.pop()) this.setSubPages(this.subPages.slice(0, -1));
  }

  popToRoot(): void {
    if (!this.mounted) return;
    this.setSubPages([]);
    this.queue?.popToRoot();
  }

  loading(finishButtonLoading: boolean): void {
    if (this.mounted) this.setState({ finishButtonLoading });
  }

  disable(finishButtonDisable: boolean): void {
    if (this.mounted) this.setState({ finishButtonDisable });
  }

  routeData<T>(): T {
    return this.data as T;
  }

  setRouteData(data: unknown): void {
    this.data = data;
  }

  private setSubPages(subPages: SubPage[]): void {
    this.subPages = subPages;
    // What is being stored belongs to the page before.
    this.setState({ subPages, finishButtonLoading: false });
  }

  private readonly takeQueue = (queue: ZRViewQueue) => {
    this.queue = queue;
  };

  private readonly back = () => {
    const top = this.subPages.at(-1);
    if (!top) this.props.onClose?.();
    else if (top.config?.asksToLeave) this.pop();
    else void top.leave(() => this.pop());
  };

  /** One step at a time: whoever shows this page closes it with the next press. */
  private readonly pressed = (event: KeyboardEvent) => {
    if (!isStepBack(event) || this.subPages.length === 0) return;
    event.stopPropagation();
    this.back();
  };

  private renderHeader() {
    const { subPages, finishButtonLoading, finishButtonDisable } = this.state;
    const pushed = subPages.length > 0;
    const top = subPages.at(-1)?.config;
    return (
      <div className="zr-route-header">
        <IconButton
          className={`zr-route-header-close${pushed ? ' zr-state-back' : ''}`}
          icon={pushed ? 'back' : 'close'}
          iconSize={20}
          label={pushed ? '返回' : '关闭'}
          onClick={this.back}
        />
        <div className={`zr-route-header-title-box${pushed ? ' zr-route-header-title-box-open' : ''}`}>
          <div className="zr-route-header-title" aria-hidden={pushed}>
            {this.props.title}
          </div>
          <div className="zr-route-header-title" aria-hidden={!pushed}>
            {top?.title}
          </div>
        </div>
        {pushed && top?.showFinishButton ? (
          <Button
            color="primary"
            variant={top.finishButtonSoft ? 'filled' : 'solid'}
            disabled={finishButtonDisable}
            loading={finishButtonLoading}
            onClick={() => top.onFinish?.()}
          >
            {top.finishButtonTitle || '完成'}
          </Button>
        ) : null}
      </div>
    );
  }

  override render() {
    const { title, onClose } = this.props;
    // Embedded in another page it may have nothing to say or to close.
    const hasHeader = !!title || !!onClose || this.state.subPages.length > 0;
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: hears the key that goes a step back
      <div className="zr-route" onKeyDown={this.pressed}>
        {hasHeader ? this.renderHeader() : null}
        <div className="zr-route-body">
          <ZRViewQueue isStored={this.state.finishButtonLoading} onContext={this.takeQueue}>
            <Guard>
              <Body draw={() => this.props.render(this)} />
            </Guard>
          </ZRViewQueue>
        </div>
      </div>
    );
  }
}

/** A view of its own, so that a fault in drawing it leaves the header alone. */
function Body({ draw }: { draw: () => ReactNode }) {
  return draw();
}
