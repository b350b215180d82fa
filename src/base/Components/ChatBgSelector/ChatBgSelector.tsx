/*
 * Draws the background chooser of a chat: a button for a picture file, the list of presets, and
 * two buttons for modes. One ChatBgSelectorVM holds the state; Provider creates it and hands it to
 * the render callback. The components below read their state from it and pass clicks back to it,
 * so a tick or a pressed button shows what the view model has read back from storage and not the
 * click itself.
 */
import { Button } from 'antd';
import { useRef } from 'react';
import type { Channel } from '../../../im/Channel';
import { Provider } from '../../Service/Provider';
import { Icon } from '../Look/Icon';
import { Empty, Failed, Loading } from '../Look/States';
import { ChatBgSelectorVM } from './ChatBgSelectorVM';
import './chatBgSelector.css';

/** The page on which a chat's background is chosen. */
export function ChatBgSelector({ channel }: { channel: Channel }) {
  // The view model keeps the channel it was created with, so the key makes React mount a new
  // Provider when the channel changes.
  return (
    <Provider
      key={channel.getChannelKey()}
      create={() => new ChatBgSelectorVM(channel)}
      render={(vm) => (
        <div className="zr-chatbg">
          <FileButton importing={vm.importing} onFile={(file) => vm.handleFile(file)} />
          <Options vm={vm} />
          <div className="zr-chatbg-modes">
            <ModeButton vm={vm} mode="system_default" title="系统默认" label="恢复系统默认背景" />
            <ModeButton vm={vm} mode="follow_account" title="跟随账号" label="跟随账号装扮背景" />
          </div>
        </div>
      )}
    />
  );
}

function FileButton({ importing, onFile }: { importing: boolean; onFile: (file: File) => void }) {
  const chooser = useRef<HTMLInputElement>(null);
  // A browser fires no change event when the same file is picked while the input still holds it,
  // so the value is cleared before the chooser opens.
  const open = () => {
    // The same file can be chosen again.
    chooser.current!.value = '';
    chooser.current!.click();
  };
  return (
    <>
      <button
        type="button"
        className="zr-chatbg-file"
        disabled={importing}
        aria-busy={importing}
        onClick={open}
      >
        <span>{importing ? '正在处理图片…' : '从电脑中选一张'}</span>
        <Icon name="right" size={16} />
      </button>
      <input
        ref={chooser}
        type="file"
        accept="image/*"
        hidden
        aria-label="选择本地背景图片"
        onChange={({ target }) => target.files?.[0] && onFile(target.files[0])}
      />
    </>
  );
}

function Options({ vm }: { vm: ChatBgSelectorVM }) {
  // Loading comes before an error and an error before the empty text, so "no presets" is not shown
  // for a read that failed.
  const { loading, error } = vm.reading;
  if (loading) return <Loading text="正在加载预置背景…" />;
  if (error) return <Failed message={error} onRetry={() => vm.loadOptions()} />;
  if (vm.options.length === 0) return <Empty text="暂无预置背景，可从电脑中选一张" />;
  return (
    <div className="zr-chatbg-options">
      {vm.options.map((option) => {
        // Presets are compared by address and only in the custom mode, so none is ticked while a
        // mode button is pressed.
        const selected = vm.isSelected(option);
        return (
          <button
            key={option.url}
            type="button"
            className={selected ? 'zr-chatbg-option is-selected' : 'zr-chatbg-option'}
            aria-pressed={selected}
            onClick={() => vm.apply(option.url)}
          >
            <img src={option.cover} alt="背景图" loading="lazy" />
            {selected && (
              <span className="zr-chatbg-tick" role="img" aria-label="已选中">
                <Icon name="check" size={14} />
              </span>
            )}
          </button>
        );
      })}
    </div>
  );
}

interface ModeButtonProps {
  vm: ChatBgSelectorVM;
  mode: 'system_default' | 'follow_account';
  title: string;
  label: string;
}

function ModeButton({ vm, mode, title, label }: ModeButtonProps) {
  // In the custom mode neither of the two buttons is pressed.
  const pressed = vm.mode === mode;
  return (
    <Button
      color={pressed ? 'primary' : 'default'}
      variant={pressed ? 'filled' : 'outlined'}
      aria-label={label}
      aria-pressed={pressed}
      onClick={() => vm.applyMode(mode)}
    >
      {title}
    </Button>
  );
}
