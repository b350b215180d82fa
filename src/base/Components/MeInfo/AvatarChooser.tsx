/*
 * Shows a modal in which the user picks between a local upload and the drawn presets, then
 * confirms. The outer component sets the modal's closing rules, while the inner one holds the
 * selection and the load failures as its own state. Clicks and keys only move the selection, and
 * an effect lets focus and scrolling follow it. The caller hears of the choice when the confirm
 * button runs `onChooseLocal` or `onChoosePreset`.
 */
import { Button, Modal } from 'antd';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { Icon } from '../Look/Icon';
import { type AvatarPreset, avatarPresets, PRESET_BOX, PRESET_GROUND } from './avatarPresets';
import './avatarChooser.css';

export interface AvatarChooserProps {
  visible: boolean;
  /** A picture is being saved: nothing can be chosen or closed. */
  busy: boolean;
  onCancel: () => void;
  onChooseLocal: () => void;
  onChoosePreset: (preset: AvatarPreset) => void;
}

/** Offers a picture of one's own and the drawn ones. */
export function AvatarChooser(props: AvatarChooserProps) {
  const { visible, busy, onCancel } = props;
  return (
    <Modal
      className="zr-avatarchooser"
      title="选择头像"
      open={visible}
      width={343}
      centered
      closable={false}
      footer={null}
      keyboard={!busy}
      mask={{ closable: !busy }}
      destroyOnHidden
      onCancel={onCancel}
    >
      <Chooser {...props} />
    </Modal>
  );
}

/**
 * Holds its state inside the modal's content, which `destroyOnHidden` unmounts on closing: a
 * reopened dialog starts at the local picture again, with no failures remembered.
 */
function Chooser({ busy, onCancel, onChooseLocal, onChoosePreset }: AvatarChooserProps) {
  /** 0 is the local picture, the others are presets. */
  const [chosen, setChosen] = useState(0);
  // Ids of presets whose image didn't load. None is taken out again, so such a preset can still be
  // selected but not confirmed while this stays mounted.
  const [failed, setFailed] = useState<string[]>([]);
  const carousel = useRef<HTMLDivElement>(null);
  // For 0 this reads index -1 and gives undefined, so a missing preset means the local picture. 3
  // gives `avatarPresets[2]`.
  const preset = avatarPresets[chosen - 1];
  const isBroken = !!preset && failed.includes(preset.id);

  useEffect(() => {
    // The radios stand in the DOM in the order of the indices, the local one first, so `chosen`
    // finds its input directly.
    const candidate = carousel.current?.querySelectorAll('input')[chosen];
    // Focus must not scroll, as the next line centres the whole label instead of the input.
    candidate?.focus({ preventScroll: true });
    candidate?.parentElement?.scrollIntoView({ inline: 'center', block: 'nearest' });
  }, [chosen]);

  const keyDown = (event: KeyboardEvent) => {
    const count = avatarPresets.length + 1;
    // Both arrows wrap round. With 8 presets `count` is 9: right from 8 gives 9 % 9 = 0, left from
    // 0 gives 8 % 9 = 8. Adding `count` keeps the left operand from going negative.
    const targets: Record<string, number> = {
      ArrowRight: (chosen + 1) % count,
      ArrowLeft: (chosen + count - 1) % count,
      Home: 0,
      End: count - 1,
    };
    const target = targets[event.key];
    if (target === undefined) return;
    // Comes before the check of `busy`, so the browser's own handling of these keys is held back
    // during a save too.
    event.preventDefault();
    if (!busy) setChosen(target);
  };
  const candidate = (index: number, label: string) => ({
    type: 'radio',
    name: 'zr-avatarchooser',
    'aria-label': label,
    checked: chosen === index,
    disabled: busy,
    onChange: () => setChosen(index),
  });
  const status = isBroken
    ? '头像加载失败，请选择其他头像'
    : preset
      ? '请选择Corvale头像'
      : '请从本地上传照片';

  return (
    <>
      <div
        ref={carousel}
        className="zr-avatarchooser-carousel"
        role="radiogroup"
        aria-label="头像类型"
        onKeyDown={keyDown}
      >
        <label className="zr-avatarchooser-candidate">
          <input {...candidate(0, '本地上传')} />
          <span className="zr-avatarchooser-face is-local">
            <Icon name="image" size={24} />
            本地上传
          </span>
          <Tick />
        </label>
        {avatarPresets.map((one, index) => (
          <label key={one.id} className="zr-avatarchooser-candidate">
            <input {...candidate(index + 1, `Corvale头像${index + 1}`)} />
            <span className="zr-avatarchooser-face" style={{ background: PRESET_GROUND }}>
              <img
                src={one.src}
                alt=""
                loading="lazy"
                draggable={false}
                style={placeOf(one)}
                onError={() => setFailed((ids) => [...ids, one.id])}
              />
            </span>
            <Tick />
          </label>
        ))}
      </div>
      <p className="zr-avatarchooser-status" role="status">
        {status}
      </p>
      <div className="zr-avatarchooser-buttons">
        <Button disabled={busy} onClick={onCancel}>
          取消
        </Button>
        <Button
          type="primary"
          disabled={busy || isBroken}
          onClick={() => (preset ? onChoosePreset(preset) : onChooseLocal())}
        >
          {busy ? '保存中…' : '更换头像'}
        </Button>
      </div>
    </>
  );
}

function Tick() {
  return (
    <span className="zr-avatarchooser-tick">
      <Icon name="check" size={14} />
    </span>
  );
}

/** As `avatarPresetFile` draws it. */
function placeOf({ x, y, width, height, rotation = 0, alignTop }: AvatarPreset) {
  const percent = (units: number) => `${(units / PRESET_BOX) * 100}%`;
  return {
    left: percent(x),
    top: percent(y),
    width: percent(width),
    height: percent(height),
    transform: `rotate(${rotation}rad)`,
    objectPosition: alignTop ? 'top' : 'center',
  };
}
