import { Component, type ReactNode } from 'react';
import type { DecorationAppearance } from '../Service/DecorationAppearance';

interface LayerProps {
  appearance: DecorationAppearance;
  /** The message is the user's own. */
  mirrored: boolean;
}

const className = 'zr-message-base-appearance';

/** The skin behind a bubble's content. When it can't be drawn the bubble stays as it is without one. */
export function DecorationAppearanceLayer({ appearance, mirrored }: LayerProps) {
  return (
    <Layer
      key={`${appearance.version ?? ''}|${appearance.url}`}
      appearance={appearance}
      mirrored={mirrored}
    />
  );
}

class Layer extends Component<LayerProps, { failed: boolean; imageFailed: boolean }> {
  override state = { failed: false, imageFailed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    const { appearance, mirrored } = this.props;
    const { failed, imageFailed } = this.state;
    if (appearance.render && !failed) {
      // As a view of its own, since a fault in this one's drawing would pass it by.
      return <Drawn draw={() => appearance.render?.({ className, mirrored })} />;
    }
    if (imageFailed) return null;
    return (
      <img
        className={className}
        src={appearance.url}
        alt=""
        aria-hidden="true"
        onError={() => this.setState({ imageFailed: true })}
      />
    );
  }
}

function Drawn({ draw }: { draw: () => ReactNode }) {
  return draw();
}
