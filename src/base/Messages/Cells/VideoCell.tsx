/*
 * Draws a video message as a player with a cover, a play sign and a label for the time left.
 * Events of the video element feed the state: the playback time moves the label, while playing,
 * hover and focus decide together whether the browser's controls or the play sign show. The file
 * itself is left unloaded until playback, as far as the browser follows the preload hint.
 */
import type { SyntheticEvent } from 'react';
import { Icon } from '../../Components/Look/Icon';
import { ZRApp } from '../../Service/ZRApp';
import type { VideoContent } from '../Contents/VideoContent';
import { lengthText } from '../clockTexts';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { boxSize } from '../mediaSize';
import './mediaCells.css';

interface VideoState {
  playTime: number;
  playing: boolean;
  /** The pointer or the focus is there. */
  used: boolean;
}

export class VideoCell extends MessageCell<VideoState> {
  override state = { playTime: 0, playing: false, used: false };

  override render() {
    const { message, context } = this.props;
    const content = message.content as VideoContent;
    const files = ZRApp.dataSource.commonDataSource;
    const { width, height } = boxSize(content.width, content.height, 380);
    // Playing keeps the controls up after pointer and focus have gone; a paused clip with neither
    // goes back to the play sign.
    const controls = this.state.playing || this.state.used;
    return (
      <MessageBase message={message} context={context} hiddeBubble>
        <div className="zr-message-video" style={{ width }}>
          <div className="zr-message-video-content">
            <span className="zr-message-video-content-time">
              {lengthText(content.second - this.state.playTime)}
            </span>
            <div className="zr-message-video-content-video">
              {!controls && (
                <span className="zr-message-video-play" aria-hidden="true">
                  <Icon name="play-solid" size={32} />
                </span>
              )}
              {/* biome-ignore lint/a11y/useMediaCaption: people's own clips come without captions */}
              <video
                // At rest the browser's own would hide half the picture.
                controls={controls}
                tabIndex={0}
                aria-label="视频"
                onMouseEnter={this.use}
                onMouseLeave={this.leave}
                onFocus={this.use}
                onBlur={this.leave}
                onPlay={() => this.setState({ playing: true })}
                onPause={() => this.setState({ playing: false })}
                preload="none"
                poster={content.cover && files.getImageURL(content.cover)}
                style={{ width, aspectRatio: `${width} / ${height}` }}
                onTimeUpdate={this.follow}
                onEnded={this.reset}
              >
                <source src={files.getFileURL(content.url)} type="video/mp4" />
              </video>
            </div>
          </div>
        </div>
      </MessageBase>
    );
  }

  /**
   * Shared by the pointer and the focus, so one flag stands for both.
   */
  private readonly use = () => this.setState({ used: true });

  /**
   * One of the two may leave while the other stays: the pointer moves off a focused player, or the
   * focus goes while the pointer rests on it. So the element is asked for both, and the flag
   * clears only when neither is left.
   */
  private readonly leave = ({ currentTarget }: SyntheticEvent<HTMLVideoElement>) => {
    this.setState({ used: currentTarget.matches(':hover, :focus') });
  };

  /**
   * The label shows the length less this time: 12 seconds with currentTime 5 leaves 7. An update
   * that reports the end counts as 0, so the label returns to the full 12 instead of staying at 0.
   */
  private readonly follow = (event: SyntheticEvent<HTMLVideoElement>) => {
    const { currentTime, ended } = event.currentTarget;
    this.setState({ playTime: ended ? 0 : currentTime });
  };

  /**
   * Puts the full length back on the label at the end, even if no time update reported it.
   */
  private readonly reset = () => this.setState({ playTime: 0 });
}
