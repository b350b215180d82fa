/*
 * Lets a manager or a member pass on a place in the lineup, in one dialog with up to two steps.
 * While dialog.record is empty, SourceStep asks whose place it is; picking one goes through
 * vm.entries.pickSource. With a record, TransferDialog lists the possible targets and sends by
 * vm.entries.transfer. Neither step keeps state of its own: keyword, target and record live in the
 * dialog on the vm and are changed through vm.amend.
 */
import { Button } from 'antd';
import { describesDialog } from '../../../base/Components/Look/dialogTexts';
import { GroupRole } from '../../../base/Service/Const';
import { useModel } from '../../../base/Service/useModel';
import { ZRApp } from '../../../base/Service/ZRApp';
import { HallMemberSelector } from '../../core/views/HallMemberSelector';
import { HallModal } from '../../core/views/HallModal';
import { inLineupOrder } from '../rules/checks';
import type { DialogOf } from './dialogs';
import type { LineupProps } from './LineupPanel';
import { WhenMembersLoaded } from './WhenMembersLoaded';

interface TransferDialogProps extends LineupProps {
  dialog: DialogOf<'transfer'>;
}

const transferTexts = {
  title: '选择主播',
  close: '关闭选择主播',
  about: '转麦序会把所选来源的位置和任务进度原子转给目标成员。',
  search: '搜索转麦序成员',
  select: '选择转麦序成员',
  empty: '暂无可转麦序主播',
  confirm: '确认转麦序',
  busy: '转麦序中…',
};
const replaceTexts = {
  title: '选择换人目标',
  close: '关闭选择换人目标',
  about: '换人会把离场超时成员的位置和未完成任务原子转给目标成员。',
  search: '搜索换人目标成员',
  select: '选择换人目标',
  empty: '暂无可更换的群成员',
  confirm: '确认换人',
  busy: '换人中…',
};

/** Hands a place on: managers first choose whose. */
export function TransferDialog({ vm, dialog }: TransferDialogProps) {
  // SourceStep reads the scene and the members straight from the vm without a useModel of its own,
  // so it is drawn anew just when this component is.
  const { busy } = useModel(vm, ({ busy, scene, members }) => ({ busy, scene, members: members.list }));
  if (!dialog.record) return <SourceStep vm={vm} dialog={dialog} />;
  // Another write also makes busy non-empty: then both buttons are disabled, but the label stays
  // on confirm instead of the busy text.
  const sending = busy.startsWith('transfer:');
  const text = dialog.record.away ? replaceTexts : transferTexts;
  const targets = vm.entries.transferTargets(dialog);
  // A target counts while it is listed and enabled. If it drops out of the list or becomes
  // disabled, the footer with the confirm button goes away, although dialog.target still holds the
  // uid.
  const chosen = targets.some(({ uid, disabled }) => uid === dialog.target && !disabled);
  const close = () => vm.closeDialog();
  // Clearing the record is what brings SourceStep back. Keyword and target go with it, since they
  // belong to the list of targets and the keyword would otherwise filter the sources.
  const back = dialog.beganAtSource ? () => vm.amend({ record: undefined, keyword: '', target: '' }) : close;
  return (
    <HallModal
      title={text.title}
      back={{ label: dialog.beganAtSource ? '返回选择麦序成员' : text.close, onClick: back }}
      closable={false}
      mask={false}
      maskClosable={false}
      busy={sending}
      onClose={close}
      footer={
        chosen && (
          <>
            <Button disabled={!!busy} onClick={back}>
              {dialog.beganAtSource ? '返回' : '取消'}
            </Button>
            <Button
              type="primary"
              title={text.confirm}
              disabled={!!busy}
              onClick={() => vm.entries.transfer()}
            >
              {sending ? text.busy : text.confirm}
            </Button>
          </>
        )
      }
    >
      <p ref={describesDialog} className="zr-visually-hidden">
        {text.about}
      </p>
      <WhenMembersLoaded vm={vm}>
        <HallMemberSelector
          members={targets}
          keyword={dialog.keyword}
          selectedUID={dialog.target}
          currentUID={ZRApp.loginInfo.activeUID}
          searchLabel={text.search}
          selectAriaPrefix={text.select}
          emptyText={text.empty}
          onKeywordChange={(keyword) => vm.amend({ keyword, target: '' })}
          onSelect={({ uid }) => vm.amend({ target: uid })}
        />
      </WhenMembersLoaded>
    </HallModal>
  );
}

function SourceStep({ vm, dialog }: TransferDialogProps) {
  const close = () => vm.closeDialog();
  const entries = inLineupOrder(vm.scene.shown.members);
  // An empty display_name falls through to the group name and then to the uid, so a place stays
  // selectable even when its member isn't in the loaded list.
  const sources = entries.map(({ uid, display_name }) => {
    const member = vm.members.list.find((one) => one.uid === uid);
    return {
      uid,
      name: display_name || member?.name || uid,
      avatar: member?.avatar ?? '',
      role: member?.role ?? GroupRole.normal,
    };
  });
  return (
    <HallModal
      title="选择麦序成员"
      back={{ label: '关闭选择主播', onClick: close }}
      closable={false}
      mask={false}
      maskClosable={false}
      onClose={close}
    >
      <p ref={describesDialog} className="zr-visually-hidden">
        先选择需要转移的当前麦序成员。
      </p>
      <HallMemberSelector
        members={sources}
        keyword={dialog.keyword}
        searchLabel="搜索转麦序来源"
        searchPlaceholder="搜索麦序成员"
        selectAriaPrefix="选择转麦序来源"
        emptyText="当前没有可转移的麦序成员"
        onKeywordChange={(keyword) => vm.amend({ keyword })}
        onSelect={({ uid }) => {
          // The selector hands back its own item, while pickSource takes the lineup entry, so that
          // is looked up by uid.
          const entry = entries.find((one) => one.uid === uid);
          if (entry) vm.entries.pickSource(entry);
        }}
      />
    </HallModal>
  );
}
