/*
 * Lets the user replace the avatar in two ways that end in the same save. The picture opens a
 * chooser; a preset taken there is made into a file and saved at once, while a local picture
 * passes through a hidden file input into an editor, whose crop is saved. While a save is running,
 * opening, picking and closing do nothing, so the dialogs stay until its outcome is known.
 */
import { Modal } from 'antd';
import { type ChangeEvent, useRef, useState } from 'react';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { logFailure } from '../../Utils/Failure';
import { useBusy } from '../../Utils/useBusy';
import { isReadablePicture } from '../Avatar/isReadablePicture';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { ZRAvatarEditor } from '../Avatar/ZRAvatarEditor';
import { toast } from '../Look/toast';
import { AvatarChooser } from './AvatarChooser';
import { avatarCanvasFile, avatarPresetFile } from './avatarPresetFile';
import type { MeInfoVM } from './MeInfoVM';

interface AvatarChangeProps {
  vm: MeInfoVM;
  /** A dialog has opened, or the last one has closed. */
  onOpenChange: (open: boolean) => void;
}

/** The user's picture, as the button that changes it, with the dialogs for that. */
export function AvatarChange({ vm, onOpenChange }: AvatarChangeProps) {
  // Stays true while a picked file is being edited. The chooser is merely hidden then, and comes
  // back when the editor is cancelled.
  const [choosing, setChoosing] = useState(false);
  const [file, setFile] = useState<File>();
  const [saving, run] = useBusy();
  const input = useRef<HTMLInputElement>(null);
  const editor = useRef<ZRAvatarEditor>(null);
  const choose = () => {
    if (saving) return;
    setChoosing(true);
    onOpenChange(true);
  };
  const stopChoosing = () => {
    if (saving) return;
    setChoosing(false);
    onOpenChange(false);
  };
  const pick = async ({ target }: ChangeEvent<HTMLInputElement>) => {
    const picked = target.files?.[0];
    // A picture that can't be read ends here, and the chooser stays as it was.
    if (saving || !picked || !(await isReadablePicture(picked))) return;
    setFile(picked);
    onOpenChange(true);
  };
  const stopEditing = () => {
    if (saving) return;
    setFile(undefined);
    // With the chooser about to show again, a dialog is still open, so the parent isn't told
    // otherwise.
    if (!choosing) onOpenChange(false);
  };

  // Takes a function instead of a file, so that making the file is part of the busy task and its
  // errors end in `failed` like those of the upload.
  const save = (make: () => Promise<File>) => {
    const saved = (done: boolean) => {
      // Without a confirmed save the dialogs stay open, and the picture and its crop aren't lost.
      if (!done) return;
      setFile(undefined);
      setChoosing(false);
      onOpenChange(false);
    };
    const failed = (failure: unknown) => {
      logFailure('头像处理失败', failure);
      toast.error('头像保存失败，请重试');
    };
    return run(async () => vm.saveAvatar(await make()), saved, failed);
  };
  const cropped = async () => {
    const canvas = editor.current?.getImageScaledToCanvas();
    // The ref is empty while no editor is mounted. Throwing leads to the toast, where returning
    // nothing would pass for a file.
    if (!canvas) throw new Error('Avatar editor is not ready');
    return avatarCanvasFile(canvas);
  };

  return (
    <>
      <button type="button" className="zr-meinfo-avatar" aria-label="更换头像" onClick={choose}>
        <ZRAvatar channel={new Channel(vm.uid, ChannelTypePerson)} />
        <span className="zr-meinfo-avatar-cover">换头像</span>
      </button>
      <input
        ref={input}
        type="file"
        accept="image/*"
        aria-label="选择头像图片"
        hidden
        // So that the same file can be picked again.
        onClick={({ currentTarget }) => {
          currentTarget.value = '';
        }}
        onChange={pick}
      />
      <AvatarChooser
        visible={choosing && !file}
        busy={saving}
        onCancel={stopChoosing}
        onChooseLocal={() => {
          if (!saving) input.current?.click();
        }}
        onChoosePreset={(preset) => save(() => avatarPresetFile(preset))}
      />
      <Modal
        title="设置头像"
        open={!!file}
        width={460}
        centered
        okText="保存"
        cancelText="取消"
        confirmLoading={saving}
        cancelButtonProps={{ disabled: saving }}
        closable={!saving}
        keyboard={!saving}
        mask={{ closable: !saving }}
        destroyOnHidden
        onOk={() => save(cropped)}
        onCancel={stopEditing}
      >
        {file ? <ZRAvatarEditor ref={editor} file={file} /> : null}
      </Modal>
    </>
  );
}
