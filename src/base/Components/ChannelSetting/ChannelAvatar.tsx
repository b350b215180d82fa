/*
 * Shows a group's picture and, where allowed, lets the user replace it. The button clicks a hidden
 * file field, whose choice opens the crop page; the cropped picture comes back to `uploadAvatar`,
 * which posts it and then has the group's avatar refreshed.
 */
import { Button } from 'antd';
import { type ChangeEvent, useRef } from 'react';
import type { Channel } from '../../../im/Channel';
import { refreshGroupAvatar } from '../../Service/AvatarUpdate';
import type { RouteContext } from '../../Service/Route';
import { ZRApp } from '../../Service/ZRApp';
import { logFailure } from '../../Utils/Failure';
import { cropChosenPicture } from '../Avatar/cropChosenPicture';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import './channelAvatar.css';

export interface ChannelAvatarProps {
  channel: Channel;
  /** Lets the user choose another picture. */
  showUpload: boolean;
  /**
   * The crop page is pushed here, above the page that shows the picture.
   */
  context: RouteContext;
}

/** A group's picture, large. */
export function ChannelAvatar({ channel, showUpload, context }: ChannelAvatarProps) {
  const chooser = useRef<HTMLInputElement>(null);

  const edit = (event: ChangeEvent<HTMLInputElement>) =>
    cropChosenPicture(event, context, {
      title: '更换头像',
      fileName: 'channelAvatarPicture.png',
      ofGroup: true,
      save: (picture) => uploadAvatar(channel, picture),
    });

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
async function uploadAvatar({ channelID }: Channel, picture: File): Promise<void> {
  const form = new FormData();
  form.append('file', picture);
  try {
    // The id is encoded, so a slash or question mark in it can't change the path.
    await ZRApp.apiClient.post(`groups/${encodeURIComponent(channelID)}/avatar`, form);
  } catch (failure) {
    // The cause goes to the log, while the error thrown next carries only a text for the user.
    logFailure('群头像上传失败', failure);
    throw new Error('头像上传失败，请重试');
  }
  // Not awaited: the picture is already uploaded, so a failed refresh is logged and must not look
  // like a failed upload.
  refreshGroupAvatar(channelID).catch((failure) => logFailure('刷新群头像失败', failure));
}
