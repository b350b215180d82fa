import type { SyntheticEvent } from 'react';
import { ZRApp } from '../../Service/ZRApp';
import type { VideoContent } from '../Contents/VideoContent';
import { lengthText } from '../clockTexts';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { boxSize } from '../mediaSize';
import './mediaCells.css';

export class VideoCell extends MessageCell<{ playTime: number }> {
  override state = { playTime: 0 };

  override render() {
    const { message, context } = this.props;
    const content = message.content as VideoContent;
    const files = ZRApp.dataSource.commonDataSource;
    const { width, height } = boxSize(content.width, content.height, 380);
    return (
      <MessageBase message={message} context={context} hiddeBubble>
        <div className="zr-message-video" style={{ width }}>
          <div className="zr-message-video-content">
            <span className="zr-message-video-content-time">
              {lengthText(content.second - this.state.playTime)}
            </span>
            <div className="zr-message-video-content-video">
              {/* biome-ignore lint/a11y/useMediaCaption: people's own clips come without captions */}
              <video
                controls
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

  private readonly follow = (event: SyntheticEvent<HTMLVideoElement>) => {
    const { currentTime, ended } = event.currentTarget;
    this.setState({ playTime: ended ? 0 : currentTime });
  };

  private readonly reset = () => this.setState({ playTime: 0 });
}
