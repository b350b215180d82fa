/*
 * Draws the emoji panel: the contents of the selected tab above a row of tabs. The view model,
 * created through Provider, holds the selection and the loaded lists; a click on a tab calls its
 * select(), and the contents follow from its category. Picked emoji and stickers are only reported
 * through the callbacks, so the owner decides what to do with them and when to close the panel.
 */
import type { ReactNode } from 'react';
import type { Sticker } from '../../Service/DataSource/DataSource';
import type { Emoji } from '../../Service/EmojiService';
import { Provider } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';
import { assetURL } from '../../Utils/assetURL';
import { Icon } from '../Look/Icon';
import { LottiePlayer } from '../LottiePlayer/LottiePlayer';
import { EMOJI_TAB, EmojiPanelVM, STORE_TAB } from './EmojiPanelVM';
import { StickerStore } from './StickerStore';
import './emojiPanel.css';

interface EmojiPanelProps {
  /** Until it is first opened only the sticker sets are asked for: a few hundred pictures can wait. */
  drawn: boolean;
  onEmoji: (emoji: Emoji) => void;
  onSticker: (sticker: Sticker) => void;
}

/**
 * For covers and stickers, whose paths the data source resolves. Emoji pictures go through
 * assetURL instead.
 */
const fileURL = (path: string) => ZRApp.dataSource.commonDataSource.getFileURL(path);

/** Emoji, the user's stickers and the store of stickers, each behind a tab. */
export function EmojiPanel({ drawn, onEmoji, onSticker }: EmojiPanelProps) {
  // The view model is created even while drawn is false; only the contents are held back.
  return (
    <Provider
      create={() => new EmojiPanelVM()}
      render={(vm) =>
        drawn && (
          <>
            <div className="zr-emoji-panel-content">{contentOf(vm, onEmoji, onSticker)}</div>
            <div className="zr-emoji-panel-tabs" role="tablist">
              <Tab vm={vm} category={EMOJI_TAB} name="表情">
                <Icon name="emoji" size={22} />
              </Tab>
              {vm.categories.map(({ category, cover }) => (
                <Tab key={category} vm={vm} category={category} name={`表情包 ${category}`}>
                  <img src={fileURL(cover)} alt="" />
                </Tab>
              ))}
              <Tab vm={vm} category={STORE_TAB} name="表情商店">
                <Icon name="plus" size={18} />
                商店
              </Tab>
            </div>
          </>
        )
      }
    />
  );
}

/**
 * The store and the emoji have reserved names, and any other category is taken for a sticker set.
 * A new kind of tab therefore needs its own check before the sticker branch.
 */
function contentOf(
  vm: EmojiPanelVM,
  onEmoji: EmojiPanelProps['onEmoji'],
  onSticker: EmojiPanelProps['onSticker'],
) {
  if (vm.category === STORE_TAB) return <StickerStore vm={vm} />;
  if (vm.category !== EMOJI_TAB) {
    // The path identifies a sticker within the set, as its key, and also names the animation to
    // play.
    return (
      <div className="zr-emoji-panel-stickers">
        {vm.stickers.map((sticker) => (
          <button
            key={sticker.path}
            type="button"
            title={sticker.placeholder}
            aria-label={sticker.placeholder}
            onClick={() => onSticker(sticker)}
          >
            <LottiePlayer src={fileURL(sticker.path)} className="zr-emoji-panel-sticker" />
          </button>
        ))}
      </div>
    );
  }
  // Pictures load lazily, as there are hundreds of them. Each button is labelled with the emoji's
  // key, while its name serves as the React key.
  return (
    <div className="zr-emoji-panel-emojis">
      {vm.emojis.map((emoji) => (
        <button key={emoji.name} type="button" aria-label={emoji.key} onClick={() => onEmoji(emoji)}>
          <img src={assetURL(emoji.image)} alt="" loading="lazy" draggable={false} />
        </button>
      ))}
    </div>
  );
}

interface TabProps {
  vm: EmojiPanelVM;
  /**
   * EMOJI_TAB, STORE_TAB or the category of a sticker set; it is passed to select() unchanged.
   */
  category: string;
  name: string;
  children: ReactNode;
}

/**
 * Keeps no state of its own: whether it is selected is worked out from the view model at each
 * drawing, so two tabs with different categories cannot both be selected.
 */
function Tab({ vm, category, name, children }: TabProps) {
  const selected = vm.category === category;
  return (
    <button
      type="button"
      role="tab"
      className={selected ? 'zr-emoji-panel-tab is-selected' : 'zr-emoji-panel-tab'}
      aria-selected={selected}
      aria-label={name}
      onClick={() => vm.select(category)}
    >
      {children}
    </button>
  );
}
