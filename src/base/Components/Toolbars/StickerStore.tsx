/*
 * Draws the sticker store from the state of the panel's view model and keeps none of its own.
 * Adding a set and trying again both go back through that model.
 */
import { Button } from 'antd';
import { ZRApp } from '../../Service/ZRApp';
import { Empty, Failed, Loading } from '../Look/States';
import { type EmojiPanelVM, STORE_TAB } from './EmojiPanelVM';

/** The sets of stickers that can be added. */
export function StickerStore({ vm }: { vm: EmojiPanelVM }) {
  return (
    <div className="zr-sticker-store">
      <h3 className="zr-sticker-store-title">表情商店</h3>
      <Shelf vm={vm} />
    </div>
  );
}

function Shelf({ vm }: { vm: EmojiPanelVM }) {
  const { storeItems, storeLoading, storeError, addingCategory } = vm;
  if (storeLoading) return <Loading text="正在加载..." />;
  // An empty list has two meanings: nothing on offer, or a failed loading, which alone offers to
  // try again by selecting the store tab.
  if (storeItems.length === 0) {
    if (!storeError) return <Empty text="暂无可用表情包" />;
    return <Failed message={storeError} onRetry={() => vm.select(STORE_TAB)} />;
  }
  // With sets to show, an error only adds a line above them, and the list stays usable.
  return (
    <>
      {storeError && <Failed inline message={storeError} />}
      <ul>
        {storeItems.map(({ category, cover, title, desc, status }) => {
          // Only the set being added is locked; the others can still be pressed. Status 1 locks a
          // set for good and wins over this in the label.
          const isAdding = addingCategory === category;
          return (
            <li key={category} className="zr-sticker-store-item">
              <img src={ZRApp.dataSource.commonDataSource.getFileURL(cover)} alt={title || '表情包'} />
              <div className="zr-sticker-store-text">
                <strong>{title || category}</strong>
                <span>{desc || '添加后可在聊天中使用'}</span>
              </div>
              <Button
                size="small"
                color="primary"
                variant="filled"
                disabled={status === 1 || isAdding}
                onClick={() => vm.addCategory(category)}
              >
                {status === 1 ? '已添加' : isAdding ? '添加中' : '添加'}
              </Button>
            </li>
          );
        })}
      </ul>
    </>
  );
}
