import { Component, createRef } from 'react';
import { waveformBars } from './waveform';

interface WaveCanvasProps {
  /** Bytes. */
  waveform: ArrayLike<number>;
  /** Also "currentColor". */
  barColor: string;
  width: number;
  height: number;
}

/** The bars of a recording. */
export class WaveCanvas extends Component<WaveCanvasProps> {
  private readonly canvas = createRef<HTMLCanvasElement>();

  override componentDidMount() {
    this.draw();
    // The browser empties canvases when the graphics driver fails, as after a sleep.
    this.canvas.current?.addEventListener('contextrestored', this.draw);
    // Of its colour, when that follows the text around it.
    this.canvas.current?.addEventListener('transitionend', this.draw);
  }

  private readonly draw = () => {
    const { waveform, barColor, width, height } = this.props;
    const canvas = this.canvas.current;
    if (!canvas || waveform.length === 0) return;
    const ratio = window.devicePixelRatio || 1;
    canvas.width = width * ratio;
    canvas.height = height * ratio;
    const drawing = canvas.getContext('2d');
    if (!drawing) return;
    drawing.scale(ratio, ratio);
    drawing.fillStyle = barColor === 'currentColor' ? getComputedStyle(canvas).color : barColor;
    for (const bar of waveformBars(waveform, width, height)) {
      drawing.fillRect(bar.x, height - bar.height, bar.width, bar.height);
    }
  };

  override render() {
    const { width, height } = this.props;
    return <canvas ref={this.canvas} width={0} height={0} style={{ width, height }} />;
  }
}
