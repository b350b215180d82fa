import { Switch } from 'antd';
import { Component, type CSSProperties } from 'react';
import './list.css';

export interface ListItemSwitchProps {
  title?: string;
  /** Tooltip of the row. */
  subTitle?: string;
  checked?: boolean;
  loading?: boolean;
  disabled?: boolean;
  style?: CSSProperties;
  /** Gets the wanted value and the row, whose `loading` it may set while its request runs. */
  onCheck?: (checked: boolean, row: ListItemSwitch) => void;
}

export class ListItemSwitch extends Component<ListItemSwitchProps, { loading: boolean }> {
  override state = { loading: false };
  /** The state's value without the delay until the next drawing, so that a double click asks once. */
  private busy = false;

  get loading(): boolean {
    return this.busy;
  }
  set loading(loading: boolean) {
    this.busy = loading;
    this.setState({ loading });
  }

  private readonly toggle = () => {
    const { checked, disabled, loading, onCheck } = this.props;
    if (disabled || loading || this.busy) return;
    onCheck?.(!checked, this);
  };

  override render() {
    const { title, subTitle, checked, disabled, style } = this.props;
    const loading = this.state.loading || !!this.props.loading;
    return (
      // The switch takes the keyboard; the rest of the line only widens it for the pointer.
      // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: see above
      <div
        className={`zr-list-item zr-list-item-ripple ${disabled ? 'zr-list-item-disabled' : 'zr-list-item-switch'}`}
        style={style}
        title={subTitle}
        onClick={this.toggle}
      >
        <span className="zr-list-item-title is-wide">{title}</span>
        <Switch checked={!!checked} loading={loading} disabled={disabled} aria-label={title} />
      </div>
    );
  }
}
