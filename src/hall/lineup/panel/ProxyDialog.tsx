/*
 * Draws the two steps of signing up another member, with the dialog record held by the panel's
 * model deciding which step shows. An empty member shows the searchable member list, and a chosen
 * one shows the task values. Each choice goes back through vm.amend, and confirming hands over to
 * SignUp.confirmProxy, which reads the same record.
 */
import { useModel } from '../../../base/Service/useModel';
import { ZRApp } from '../../../base/Service/ZRApp';
import { formatTaskValueText } from '../../core/runtime/lineup';
import { HallMemberSelector } from '../../core/views/HallMemberSelector';
import { HallModal } from '../../core/views/HallModal';
import type { DialogOf } from './dialogs';
import type { LineupProps } from './LineupPanel';
import { TaskValueDialog } from './TaskDialogs';
import { WhenMembersLoaded } from './WhenMembersLoaded';

/** Signs up somebody else: first who, then with which task. */
export function ProxyDialog({ vm, dialog }: LineupProps & { dialog: DialogOf<'proxy'> }) {
  // The prefix must match the key that SignUp.join gives its write, such as "join:42:task:7".
  // Otherwise the dialog wouldn't show that the sign-up is running.
  const { joining, ready } = useModel(vm, (vm) => ({
    joining: vm.busy.startsWith('join:'),
    ready: vm.signUp.canProxy(dialog),
    // Whoever has signed up meanwhile can't be chosen any more.
    scene: vm.scene,
    members: vm.members.list,
  }));
  // Order matters: the first option is captioned as the lowest value and is preselected when a
  // member is chosen.
  const { taskOptions: options } = vm;
  const close = () => vm.closeDialog();
  if (dialog.member) {
    return (
      <TaskValueDialog
        caption="当前可打最低值"
        value={options[0]?.value}
        label="选择代排任务值"
        options={options}
        checked={dialog.option}
        nameOf={({ name, value }) => `选择代排任务 ${name} ${formatTaskValueText(value)}`}
        busy={joining}
        confirmText={joining ? '代排中…' : '确认'}
        confirmDisabled={!ready}
        onCheck={(option) => vm.amend({ option })}
        onConfirm={() => void vm.signUp.confirmProxy()}
        onClose={close}
      />
    );
  }
  // Choosing a member also fills in an option, because canProxy refuses an empty one. Without
  // options it stays "" and confirming stays disabled.
  return (
    <HallModal
      title="选择主播"
      back={{ label: '关闭选择主播', onClick: close }}
      closable={false}
      mask={false}
      maskClosable={false}
      busy={joining}
      onClose={close}
    >
      <WhenMembersLoaded vm={vm}>
        <HallMemberSelector
          members={vm.signUp.proxyMembers()}
          keyword={dialog.keyword}
          currentUID={ZRApp.loginInfo.activeUID}
          searchLabel="搜索代排成员"
          selectAriaPrefix="选择代排成员"
          emptyText="暂无可代排主播"
          onKeywordChange={(keyword) => vm.amend({ keyword })}
          onSelect={({ uid }) => vm.amend({ member: uid, option: options[0]?.key ?? '' })}
        />
      </WhenMembersLoaded>
    </HallModal>
  );
}
