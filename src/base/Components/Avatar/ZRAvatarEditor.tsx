import { Component, createRef } from 'react';
import type { AvatarEditorRef } from 'react-avatar-editor';
import { lateView } from '../Look/lateView';
import { getThemeMode, ThemeMode } from '../Look/themeMode';
import './avatar.css';

// Few people change a picture, so the crop editor comes with its first use.
const AvatarEditor = lateView(() => import('react-avatar-editor').then((script) => script.default));

const CROP = 262;
const FRAME = 70;

interface ZRAvatarEditorProps {
  file: File;
  /** The window has the shape of a group's picture instead of a person's. */
  ofGroup?: boolean;
}

/** The picture that the user has chosen, to be moved under a window. */
export class ZRAvatarEditor extends Component<ZRAvatarEditorProps> {
  private editor = createRef<AvatarEditorRef>();
  private ready = false;

  /** The part in the window, or nothing while there is no picture yet. */
  getImageScaledToCanvas(): HTMLCanvasElement | undefined {
    return this.ready ? this.editor.current?.getImageScaledToCanvas() : undefined;
  }

  override componentDidUpdate(previous: ZRAvatarEditorProps) {
    if (previous.file !== this.props.file) this.ready = false;
  }

  override render() {
    const veil = getThemeMode() === ThemeMode.dark ? [20, 22, 32] : [255, 255, 255];
    return (
      <div className="zr-avatareditor">
        <AvatarEditor
          ref={this.editor}
          image={this.props.file}
          width={CROP}
          height={CROP}
          border={FRAME}
          borderRadius={this.props.ofGroup ? CROP * 0.28 : CROP / 2}
          color={[veil[0]!, veil[1]!, veil[2]!, 0.6]}
          scale={1.2}
          rotate={0}
          onImageReady={() => {
            this.ready = true;
          }}
        />
      </div>
    );
  }
}
