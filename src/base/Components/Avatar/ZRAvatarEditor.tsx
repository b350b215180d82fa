import { Component, createRef, lazy, Suspense } from 'react';
import type { AvatarEditorRef } from 'react-avatar-editor';
import './avatar.css';

// Few people change a picture, so the crop editor comes with its first use.
const AvatarEditor = lazy(() => import('react-avatar-editor'));

const CROP = 262;
const FRAME = 70;

/** The picture that the user has chosen, to be moved under a round window. */
export class ZRAvatarEditor extends Component<{ file: File }> {
  private editor = createRef<AvatarEditorRef>();
  private ready = false;

  /** The part in the window, or nothing while there is no picture yet. */
  getImageScaledToCanvas(): HTMLCanvasElement | undefined {
    return this.ready ? this.editor.current?.getImageScaledToCanvas() : undefined;
  }

  override componentDidUpdate(previous: { file: File }) {
    if (previous.file !== this.props.file) this.ready = false;
  }

  override render() {
    return (
      <div className="zr-avatareditor">
        <Suspense>
          <AvatarEditor
            ref={this.editor}
            image={this.props.file}
            width={CROP}
            height={CROP}
            border={FRAME}
            borderRadius={280}
            color={[255, 255, 255, 0.6]}
            scale={1.2}
            rotate={0}
            onImageReady={() => {
              this.ready = true;
            }}
          />
        </Suspense>
      </div>
    );
  }
}
