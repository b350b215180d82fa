/*
 * Draws a two-pane dialog from one MemberPickerVM: candidates under their letters on the left, the
 * people chosen and the buttons on the right. The components keep no state of their own; a press
 * or typed text goes to the view model, which changes its fields and notifies, and both panes are
 * drawn from those fields. The dialog opens when the given element is pressed or, without one, as
 * soon as the view model is made.
 */
import { Button, Modal } from 'antd';
import type { ReactNode } from 'react';
import { Checkbox } from '../../base/Components/Form/Checkbox';
import { Search } from '../../base/Components/Form/Search';
import { PickFace, PickLine } from '../../base/Components/List/PickRow';
import { IconButton } from '../../base/Components/Look/IconButton';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { unseenTitle } from '../../base/Components/Look/unseenTitle';
import { Provider } from '../../base/Service/Provider';
import type { Channel } from '../../im/Channel';
import { MemberPickerVM, OrganizationalGroupNewAction } from './MemberPickerVM';
import './organizationalGroupNew.css';

export interface OrganizationalGroupNewProps {
  /** The chat that gets the members; one without an id while it is still to be made. */
  channel: Channel;
  /**
   * Decides the heading on the right and, in confirm(), whether a group is created or members are
   * added to the channel.
   */
  action: OrganizationalGroupNewAction;
  /** What opens the picker when pressed. Without it the picker opens by itself. */
  render?: ReactNode;
  /** Called after the picker has closed. */
  remove?: () => void;
}

/** The dialog in which contacts are picked for a chat. */
export function OrganizationalGroupNew({ channel, action, render, remove }: OrganizationalGroupNewProps) {
  // Opening here, before the view model is handed over, means that the first drawing already finds
  // isOpen true.
  const create = () => {
    const vm = new MemberPickerVM(channel, action);
    if (!render) vm.open();
    return vm;
  };
  // The search field holds its own text, so destroyOnHidden throws that text away with the field,
  // in step with open(), which starts from an empty search.
  return (
    <Provider
      create={create}
      render={(vm) => (
        <>
          {render && (
            <button type="button" onClick={() => vm.open()}>
              {render}
            </button>
          )}
          <Modal
            title={unseenTitle('选择联系人')}
            className="zr-memberpicker"
            open={vm.isOpen}
            width={744}
            centered
            closable={false}
            footer={null}
            keyboard={!vm.submitting}
            mask={{ closable: false }}
            destroyOnHidden
            onCancel={() => vm.close()}
            afterClose={remove}
          >
            <Picker vm={vm} />
          </Modal>
        </>
      )}
    />
  );
}

/**
 * While a request runs, the boxes, crosses and both buttons are disabled, so the choice on the
 * screen stays the one that was sent. A cross calls the same toggle() as a box: the person is in
 * the choice already, so it takes them out, even when the search hides them on the left.
 */
function Picker({ vm }: { vm: MemberPickerVM }) {
  const { action, chosen, submitting } = vm;
  return (
    <div className="zr-memberpicker-panes">
      <div className="zr-memberpicker-candidates">
        <Search placeholder="搜索" disabled={!!vm.reading.error} onChange={(text) => vm.find(text)} />
        <div className="zr-memberpicker-list">
          <Candidates vm={vm} />
        </div>
      </div>
      <div className="zr-memberpicker-chosen">
        <div className="zr-memberpicker-head">
          <h2>{action === OrganizationalGroupNewAction.createGroup ? '发起群聊' : '请选择联系人'}</h2>
          {chosen.length > 0 && <span className="zr-memberpicker-count">{`已选${chosen.length}位`}</span>}
        </div>
        <ul className="zr-memberpicker-list">
          {chosen.map((person) => (
            <PickLine key={person.id} as="li">
              <PickFace avatar={person.avatar} name={person.name} />
              <IconButton
                icon="close"
                small
                label={`移除${person.name}`}
                disabled={submitting}
                onClick={() => vm.toggle(person)}
              />
            </PickLine>
          ))}
        </ul>
        <div className="zr-memberpicker-buttons">
          <Button disabled={submitting} onClick={() => vm.close()}>
            取消
          </Button>
          <Button type="primary" disabled={!vm.canConfirm} loading={submitting} onClick={() => vm.confirm()}>
            确认
          </Button>
        </div>
      </div>
    </div>
  );
}

function Candidates({ vm }: { vm: MemberPickerVM }) {
  const { loading, error } = vm.reading;
  // The order of these cases matters: an empty list means something only after a reading has ended
  // without an error. Retrying calls loadCandidates() and not open(), which would clear the search
  // text.
  if (loading) return <Loading />;
  if (error) return <Failed message={error} onRetry={() => vm.loadCandidates()} />;
  // No groups can have two causes. With three candidates and a search that fits none of them, the
  // first text appears; with no candidates at all, the second.
  if (!vm.groups.length) return <Empty text={vm.hasCandidates ? '没有匹配的联系人' : '暂无可选择的联系人'} />;
  // People are compared by id because each load builds new items, so one chosen before a reload is
  // a different object from the one listed now.
  const chosen = new Set(vm.chosen.map(({ id }) => id));
  return vm.groups.map(({ initial, people }) => (
    <section key={initial}>
      <h3 className="zr-memberpicker-initial">{`${initial}（${people.length}人）`}</h3>
      {people.map((person) => (
        <PickLine key={person.id} as="label">
          <input
            type="checkbox"
            checked={chosen.has(person.id)}
            disabled={vm.submitting}
            onChange={() => vm.toggle(person)}
          />
          <Checkbox checked={chosen.has(person.id)} />
          <PickFace avatar={person.avatar} name={person.name} />
        </PickLine>
      ))}
    </section>
  ));
}
