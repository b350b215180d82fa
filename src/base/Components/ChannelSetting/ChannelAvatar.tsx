import { Button } from 'antd';
import { type ChangeEvent, createRef, useRef } from 'react';
import type { Channel } from '../../../im/Channel';
import { refreshGroupAvatar } from '../../Service/AvatarUpdate';
import { logFailure } from '../../Service/Failure';
import { pushFinishPage } from '../../Service/pushFinishPage';
import type { RouteContext } from '../../Service/Route';
import { ZRApp } from '../../Service/ZRApp';
import { canvasToPNG } from '../Avatar/canvasToPNG';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { ZRAvatarEditor } from '../Avatar/ZRAvatarEditor';
import './channelAvatar.css';

export interface ChannelAvatarProps {
  channel: Channel;
  /** Lets the user choose another picture. */
  showUpload: boolean;
  context: RouteContext;
}

/** A group's picture, large. */
export function ChannelAvatar({ channel, showUpload, context }: ChannelAvatarProps) {
  const chooser = useRef<HTMLInputElement>(null);

  const edit = (event: ChangeEvent<HTMLInputElement>) => {
    const file = event.target.files?.[0];
    // The same file can be chosen again.
    event.target.value = '';
    if (!file) return;
    const editor = createRef<ZRAvatarEditor>();
    pushFinishPage(
      context,
      <ZRAvatarEditor ref={editor} file={file} ofGroup />,
      () => uploadAvatar(channel, editor.current?.getImageScaledToCanvas()),
      '更换头像',
    );
    // The picture can be taken as it is.
    context.disable(false);
  };

  return (
    <div className="zr-channelavatar">
      <ZRAvatar channel={channel} className="zr-channelavatar-picture" />
      {showUpload && (
        <>
          <Button onClick={() => chooser.current?.click()}>更换头像</Button>
          <input ref={chooser} type="file" accept="image/*" hidden onChange={edit} />
        </>
      )}
    </div>
  );
}

/** Rejects with what the user should read. */
async function uploadAvatar({ channelID }: Channel, canvas?: HTMLCanvasElement): Promise<void> {
  const file = canvas && (await canvasToPNG(canvas, 'channelAvatarPicture.png').catch(() => undefined));
  if (!file) throw new Error('头像处理失败，请重试');
  const form = new FormData();
  form.append('file', file);
  try {
    await ZRApp.apiClient.post(`groups/${encodeURIComponent(channelID)}/avatar`, form);
  } catch (failure) {
    logFailure('群头像上传失败', failure);
    throw new Error('头像上传失败，请重试');
  }
  refreshGroupAvatar(channelID).catch((failure) => logFailure('刷新群头像失败', failure));
}
