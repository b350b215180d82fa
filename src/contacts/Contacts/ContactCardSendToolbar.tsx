/*
 * Puts a button into the composer that opens a dialog with the friends by letter and sends the
 * chosen one's card. The state lies in a CardSendVM that the Provider creates; the modal and the
 * picker read it when they render and call its methods. During a send the keyboard, the mask and
 * the cancel button are blocked, in step with close, which does nothing then. The send button
 * stays disabled until somebody is selected.
 */
import { Modal } from 'antd';
import { ZRAvatar } from '../../base/Components/Avatar/ZRAvatar';
import { IconClick } from '../../base/Components/Form/IconClick';
import { IndexTable } from '../../base/Components/IndexTable/IndexTable';
import { IndexTableItem } from '../../base/Components/IndexTable/itemIndex';
import { Icon } from '../../base/Components/Look/Icon';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { WhenOpened } from '../../base/Components/Look/WhenOpened';
import type { ConversationContext } from '../../base/Service/ConversationContext';
import { Provider } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { CardSendVM } from './CardSendVM';
import { cardName } from './friends';
import './contactCardSendToolbar.css';

/** The composer's tool that sends a friend's card. */
export function ContactCardSendToolbar({
  conversationContext,
}: {
  conversationContext: ConversationContext;
}) {
  return (
    <Provider
      create={() => new CardSendVM(conversationContext)}
      render={(vm) => (
        <>
          <IconClick icon={<Icon name="card" size={24} />} title="发送名片" onClick={() => vm.open()} />
          <WhenOpened open={vm.visible}>
            {(isOpen) => (
              <Modal
                title="发送名片"
                open={isOpen}
                width={400}
                centered
                destroyOnHidden
                keyboard={!vm.sending}
                mask={{ closable: !vm.sending }}
                closable={false}
                okText="发送"
                cancelText="取消"
                confirmLoading={vm.sending}
                okButtonProps={{ disabled: !vm.selected }}
                cancelButtonProps={{ disabled: vm.sending }}
                onOk={() => vm.send()}
                onCancel={() => vm.close()}
              >
                <div className="zr-cardsend">
                  <Picker vm={vm} />
                </div>
              </Modal>
            )}
          </WhenOpened>
        </>
      )}
    />
  );
}

/**
 * The table has reloadKey as its key, which grows with every list taken, so React mounts a new
 * table and nothing chosen in the old one is carried over.
 */
function Picker({ vm }: { vm: CardSendVM }) {
  const { contacts, selected } = vm;
  const { loading, error } = vm.reading;
  // The order counts: load empties the contacts before it reads, so while loading and after a
  // failure the list is empty too. Checked first, the empty text would hide both.
  if (loading) return <Loading text="正在加载联系人..." />;
  if (error) return <Failed message={error} retryText="重新加载" onRetry={() => vm.load()} />;
  if (!contacts.length) return <Empty text="暂无可发送的联系人" />;
  // Serves the rows and the line with the chosen friend, so both show the same picture.
  const avatar = (uid: string) => ZRApp.shared.avatarUser(uid);
  return (
    <>
      <IndexTable
        key={vm.reloadKey}
        items={contacts.map(
          (contact) => new IndexTableItem(contact.uid, cardName(contact), avatar(contact.uid)),
        )}
        onSelect={([{ id }]) => vm.select(id)}
      />
      <div className="zr-cardsend-chosen">
        {selected ? (
          <>
            已选择：
            <ZRAvatar className="zr-cardsend-avatar" src={avatar(selected.uid)} />
            <span>{cardName(selected)}</span>
          </>
        ) : (
          '请选择一位联系人'
        )}
      </div>
    </>
  );
}
