/*
 * Shows and edits a hall's name, platform, room type, room ID and guild. A RoomProfileVM made for
 * the group holds the profile and the typed text and does the saving, while the page wires its
 * rows to it. Platform choice and guild certification are pushed as pages of their own, and a
 * shared busy ref keeps them from being popped while they submit. From the platform page the user
 * can also go on to apply for one that isn't listed.
 */
import { useRef, useState } from 'react';
import { ConfirmDialog, type ConfirmDialogProps } from '../../../base/Components/Look/ConfirmDialog';
import { Loading } from '../../../base/Components/Look/States';
import { Provider } from '../../../base/Service/Provider';
import { type RouteContext, RouteContextConfig } from '../../../base/Service/Route';
import type { ChannelSettingRouteData } from '../../../base/Service/RouteData';
import { useFocusReturn } from '../../../base/Utils/useFocusReturn';
import { HallApiClient } from '../../core/api/HallApiClient';
import type { RoomProfile } from '../../core/records/guild';
import { GuildCertificationCenter } from '../certification/GuildCertificationCenter';
import { PlatformApplicationModal } from './PlatformApplicationModal';
import { PlatformPickerPage } from './PlatformPickerPage';
import { RoomProfileVM } from './RoomProfileVM';
import { RoomTypeRow } from './RoomTypeRow';
import { GuildRow, RoomProfileEditRow, RoomProfileRow } from './rows';
import './roomProfilePage.css';

interface RoomProfilePageProps {
  context: RouteContext;
  initialProfile?: RoomProfile;
  /** Follows what the page shows. */
  onChange?: (profile: RoomProfile) => void;
}

/** Where a hall is to be found, and whose it is. */
export function RoomProfilePage({ context, initialProfile, onChange }: RoomProfilePageProps) {
  const { channel, channelInfo } = context.routeData<ChannelSettingRouteData>();
  const groupNo = channel.channelID;
  // The initialiser function makes one client for the life of the page; the view model, the guild
  // row, the certification page and the application dialog share it.
  const [repository] = useState(() => new HallApiClient());
  // The group number is the Provider's key, so another group gets its own view model and the typed
  // text of the former one is dropped.
  return (
    <Provider
      key={groupNo}
      create={() => new RoomProfileVM(groupNo, initialProfile, onChange, repository)}
      render={(vm) => (
        <Page vm={vm} context={context} repository={repository} title={channelInfo?.title || '群聊'} />
      )}
    />
  );
}

/**
 * A component of its own so that useFocusReturn starts and ends with the dialog and not with the
 * page beneath it.
 */
function MissingPlatform(props: Pick<ConfirmDialogProps, 'onOk' | 'onCancel'>) {
  useFocusReturn();
  return (
    <ConfirmDialog {...props} open title="没有找到？" icon="search" width={260} maskCancels okText="联系客服">
      没有找到相应的平台，联系客服
      <br />
      可创建平台
    </ConfirmDialog>
  );
}

interface PageProps {
  vm: RoomProfileVM;
  context: RouteContext;
  repository: HallApiClient;
  title: string;
}

function Page({ vm, context, repository, title }: PageProps) {
  // These are read anew on each render; the handlers below go back to vm where they need the
  // values at the moment of the click.
  const { profile, options, mayEdit } = vm;
  /** A pushed page is at work and must stay. */
  const busy = useRef(false);
  // One state for both dialogs, so they can't be open together: "ask" shows the question, its OK
  // turns to "apply" for the application form, and undefined closes either.
  const [missing, setMissing] = useState<'ask' | 'apply'>();
  // The loader is for the time before the first answer. Once settled without a profile, the page
  // is drawn with its fallback texts. The hooks stand above this return because React needs them
  // in the same order on every render.
  if (!profile && !vm.settled) return <Loading text="正在加载厅资料…" />;

  const openPlatforms = () => {
    // Without loaded options there would be no platforms to pass on, so nothing is opened.
    if (!vm.mayEdit || !vm.options) return;
    const page = (
      <PlatformPickerPage
        platforms={vm.options.platforms}
        currentCode={vm.profile?.platform?.code ?? ''}
        onSelect={vm.savePlatform}
        onClose={() => context.pop()}
        onSubmittingChange={(submitting) => {
          // A ref, because canPop and onFinish were created at opening and must read the present
          // value; a state variable would be fixed at its value from that render.
          busy.current = submitting;
          // Disables the page's finish button along with the lock, and enables it again when the
          // save has ended.
          context.disable(submitting);
        }}
      />
    );
    const config = new RouteContextConfig({
      title: '平台',
      showFinishButton: true,
      finishButtonTitle: '没有找到？',
      finishButtonSoft: true,
      // Refuses to go back during a save, so the picker is still there to show how it ended.
      canPop: () => !busy.current,
      // The button belongs to the whole page, and an earlier one may have left it disabled.
      onFinishContext: (page) => page.disable(false),
      onFinish: () => {
        // The question opens in this page's own state, while the picker stays pushed.
        if (!busy.current) setMissing('ask');
      },
    });
    context.push(page, config);
  };
  const openGuild = () => {
    const center = (
      <GuildCertificationCenter
        compact
        variant="settings"
        repository={repository}
        onExit={() => context.pop()}
        onSubmittingChange={(submitting) => {
          // The same ref as for the platforms, which works because the two pages are opened from
          // this one and not from each other.
          busy.current = submitting;
        }}
      />
    );
    // canPop is asked at the time of leaving, so it follows the ref through the whole submission.
    context.push(center, new RouteContextConfig({ title: '公会认证', canPop: () => !busy.current }));
  };
  // Certification opens if the profile is loaded, no guild is bound yet and the user may bind one.
  // Otherwise the guild row gets no click handler.
  const mayCertify = !!profile && !profile.guild.bound && profile.permissions.can_bind_guild;

  return (
    <div className="zr-room-profile">
      <div className="zr-room-profile-card">
        <RoomProfileEditRow
          label={
            <>
              厅名称<small>（和群聊名称一致）</small>
            </>
          }
          name="厅名称"
          longest={20}
          placeholder={title}
          value={vm.name}
          disabled={!mayEdit}
          onFocus={() => {
            vm.focused = 'name';
          }}
          onChange={(text) => vm.type('name', text)}
          onCommit={(text) => void vm.saveName(text)}
          onReset={() => vm.reset('name')}
        />
        <RoomProfileRow
          label="平台"
          value={profile?.platform?.display_name || '未设置'}
          onClick={mayEdit && options ? openPlatforms : undefined}
        />
        <RoomTypeRow vm={vm} />
        <RoomProfileEditRow
          label="ID"
          name="ID"
          longest={64}
          placeholder="未设置"
          value={vm.room}
          disabled={!mayEdit}
          onFocus={() => {
            vm.focused = 'room';
          }}
          onChange={(text) => vm.type('room', text)}
          onCommit={(text) => void vm.saveRoom(text)}
          onReset={() => vm.reset('room')}
        />
        <GuildRow
          groupNo={vm.groupNo}
          guild={profile?.guild}
          repository={repository}
          onClick={mayCertify ? openGuild : undefined}
        />
      </div>
      {missing === 'ask' && (
        <MissingPlatform onOk={() => setMissing('apply')} onCancel={() => setMissing(undefined)} />
      )}
      <PlatformApplicationModal
        repository={repository}
        visible={missing === 'apply'}
        onClose={() => setMissing(undefined)}
      />
    </div>
  );
}
