/*
 * Draws a title bar with an optional back button, an optional finish button and a slot for more.
 * The finish button's state isn't a prop: once mounted, the header hands itself out through
 * `onFinishButtonContext`, and whoever holds it calls `loading` and `disable`, which set the state
 * that the next render puts on the button.
 */
import { Button } from 'antd';
import { Component, type ReactNode } from 'react';
import { IconButton } from '../Look/IconButton';
import './viewQueue.css';

/** What a picker or editor needs of the finish button above it. */
export interface FinishButtonContext {
  loading(loading: boolean): void;
  disable(disabled: boolean): void;
}

interface ZRViewQueueHeaderProps {
  title?: ReactNode;
  /**
   * Without it the back button still shows, and a press does nothing; `hideBack` is what takes the
   * button away.
   */
  onBack?: () => void;
  hideBack?: boolean;
  showFinishButton?: boolean;
  onFinished?: () => void;
  /** Stands after the title and the finish button. */
  action?: ReactNode;
  onFinishButtonContext?: (header: FinishButtonContext) => void;
}

interface ZRViewQueueHeaderState {
  loading: boolean;
  disable: boolean;
}

/** The bar above a pushed screen. */
export class ZRViewQueueHeader
  extends Component<ZRViewQueueHeaderProps, ZRViewQueueHeaderState>
  implements FinishButtonContext
{
  override state: ZRViewQueueHeaderState = { loading: false, disable: false };

  /**
   * Runs once, after the first render: a callback that only a later render passes in is not
   * called.
   */
  override componentDidMount() {
    this.props.onFinishButtonContext?.(this);
  }

  /**
   * `setState` merges, so this leaves `disable` as it was.
   */
  loading(loading: boolean): void {
    this.setState({ loading });
  }

  disable(disable: boolean): void {
    this.setState({ disable });
  }

  override render() {
    const { title, onBack, hideBack, showFinishButton, onFinished, action } = this.props;
    return (
      <div className="zr-viewqueue-header">
        {hideBack ? null : (
          <IconButton
            className="zr-viewqueue-header-back"
            icon="back"
            iconSize={20}
            label="返回"
            onClick={() => onBack?.()}
          />
        )}
        <div className="zr-viewqueue-header-title">{title}</div>
        {showFinishButton ? (
          <Button
            type="primary"
            loading={this.state.loading}
            disabled={this.state.disable}
            onClick={onFinished}
          >
            完成
          </Button>
        ) : null}
        {action}
      </div>
    );
  }
}
