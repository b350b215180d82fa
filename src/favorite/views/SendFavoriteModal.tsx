/*
 * Opens a dialog in which one favourite is chosen and sent to a conversation. SendFavoriteVM holds
 * category, keyword, results and the selected key, apart from the search state that the favourites
 * page uses. Choice lays out the categories, the results and the buttons; pressing a result only
 * selects it, and the send button hands over to the view model. The closing function goes to the
 * view model as well as to the cancel button.
 */
import { Button, Modal } from 'antd';
import { Checkbox } from '../../base/Components/Form/Checkbox';
import { CategoryRow } from '../../base/Components/List/CategoryRow';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { unseenTitle } from '../../base/Components/Look/unseenTitle';
import { WhenOpened } from '../../base/Components/Look/WhenOpened';
import type { ConversationContext } from '../../base/Service/ConversationContext';
import { Provider } from '../../base/Service/Provider';
import { im } from '../../im';
import {
  FAVORITE_CATEGORIES,
  type FavoriteRecord,
  favoriteItemKey,
  favoriteKindLabel,
  favoriteText,
  isFavoriteSendable,
} from '../records';
import { SendFavoriteVM } from '../SendFavoriteVM';
import { FavoriteCard } from './FavoriteCard';
import { FavoriteSearchField } from './FavoriteSearchField';
import './sendFavorite.css';

interface SendFavoriteModalProps {
  open: boolean;
  conversationContext: ConversationContext;
  onClose: () => void;
}

/** Lets the user pick one favourite for the open conversation. */
export function SendFavoriteModal({ open, conversationContext, onClose }: SendFavoriteModalProps) {
  // The content is destroyed when the dialog is hidden, so an earlier search or choice is not
  // carried in the mounted views to the next opening.
  return (
    <WhenOpened open={open}>
      {(isOpen) => (
        <Modal
          className="zr-sendfavorite"
          title={unseenTitle('发送收藏')}
          open={isOpen}
          width={948}
          centered
          destroyOnHidden
          closable={false}
          footer={null}
          onCancel={onClose}
        >
          <Provider
            create={() => new SendFavoriteVM(conversationContext, onClose)}
            render={(vm) => <Choice vm={vm} context={conversationContext} onClose={onClose} />}
          />
        </Modal>
      )}
    </WhenOpened>
  );
}

interface ChoiceProps {
  vm: SendFavoriteVM;
  context: ConversationContext;
  onClose: () => void;
}

function Choice({ vm, context, onClose }: ChoiceProps) {
  // The channel's information may be missing; the heading then goes without a name.
  const title = im.channelManager.getChannelInfo(context.channel())?.title;
  return (
    <>
      <nav className="zr-sendfavorite-nav" aria-label="收藏分类">
        <FavoriteSearchField keyword={vm.keyword} onChange={(keyword) => vm.search(keyword)} />
        {FAVORITE_CATEGORIES.map(({ id, label, icon }) => (
          <CategoryRow
            key={id}
            icon={icon}
            label={label}
            selected={id === vm.category}
            onClick={() => vm.show(id)}
          />
        ))}
      </nav>
      <section className="zr-sendfavorite-main">
        <h2 className="zr-sendfavorite-title">
          {title ? (
            <>
              发送收藏给“<span title={title}>{title}</span>”
            </>
          ) : (
            '发送收藏'
          )}
        </h2>
        <div className="zr-sendfavorite-list">
          <Results vm={vm} />
        </div>
        <footer className="zr-sendfavorite-foot">
          <Button onClick={onClose}>取消</Button>
          <Button type="primary" disabled={!vm.selected || vm.reading.loading} onClick={() => vm.send()}>
            发送
          </Button>
        </footer>
      </section>
    </>
  );
}

function Results({ vm }: { vm: SendFavoriteVM }) {
  const { reading, shown } = vm;
  // The loading sign appears only when there is nothing to show. Results already there stay in
  // view during a new reading, and the send button is disabled meanwhile.
  if (reading.loading && !shown.length) return <Loading />;
  // A failure takes the place of results that are still held, and retrying runs the same load
  // again.
  if (reading.error) return <Failed message={reading.error} retryText="重新加载" onRetry={() => vm.load()} />;
  if (!shown.length) return <Empty text={vm.hasNoRecent ? '暂无最近使用的收藏' : '暂无匹配的收藏'} />;
  return shown.map((record) => <Result key={favoriteItemKey(record)} record={record} vm={vm} />);
}

function Result({ record, vm }: { record: FavoriteRecord; vm: SendFavoriteVM }) {
  // Compared by key rather than by object, so a favourite read anew under the same key is still
  // marked.
  const isSelected = favoriteItemKey(record) === vm.selectedKey;
  // The whole row is one button, which is why the card gets no onPreview: pictures and links in it
  // must not be pressable themselves. Records that can't be sent, such as those of kind 'other' or
  // without any text or path, are shown but disabled.
  return (
    <button
      type="button"
      className={isSelected ? 'zr-sendfavorite-row is-selected' : 'zr-sendfavorite-row'}
      aria-label={`选择${favoriteKindLabel(record)}：${favoriteText(record)}`}
      aria-pressed={isSelected}
      disabled={!isFavoriteSendable(record)}
      onClick={() => vm.select(record)}
    >
      <Checkbox checked={isSelected} />
      <FavoriteCard item={record} />
    </button>
  );
}
