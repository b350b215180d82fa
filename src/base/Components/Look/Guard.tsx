import { Component, type ReactNode } from 'react';
import { Failed } from './States';

interface GuardProps {
  children: ReactNode;
  /** For parts that drawing again can't bring back: what the button says and does instead. */
  retryText?: string;
  onRetry?: () => void;
}

interface GuardState {
  failed: boolean;
  children?: ReactNode;
}

/** Says so when its part of the page can't be drawn. Without one the whole page would go blank. */
export class Guard extends Component<GuardProps, GuardState> {
  override state: GuardState = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  /** Another view has its own chance. */
  static getDerivedStateFromProps({ children }: GuardProps, state: GuardState) {
    return children === state.children ? null : { failed: false, children };
  }

  private readonly retry = () => this.setState({ failed: false });

  override render() {
    const { children, retryText, onRetry = this.retry } = this.props;
    if (!this.state.failed) return children;
    return (
      <div className="zr-guard">
        <Failed message="页面显示出错" retryText={retryText} onRetry={onRetry} />
      </div>
    );
  }
}
