/*
 * Puts the lineup mode switch above an accordion with the rows that an ordinary group has, too. As
 * long as the settings, the public setting or the options are missing, the switch is replaced by a
 * waiting view and the accordion leaves out the public fields. Once all three are there, their
 * permissions decide what can be changed. Writes and reloads go through the settings store, whose
 * state comes back as new values, saving marks and errors.
 */
import type { ReactNode } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import type { RouteContext } from '../../../base/Service/Route';
import type { ChannelSettingRouteData } from '../../../base/Service/RouteData';
import type { Section } from '../../../base/Service/Section';
import { ZRApp } from '../../../base/Service/ZRApp';
import { hallErrorText, isHallAccessLost } from '../../core/api/HallApiError';
import type { HallGroupSettings, HallPublicSetting, HallSettingsOptions } from '../../core/records/settings';
import type { HallSettingsState, HallSettingsStore } from '../../core/stores/HallSettingsStore';
import { useHallAccordionState } from '../../core/stores/useHallAccordionState';
import { useHallSettingsStore } from '../../core/stores/useHallSettingsStore';
import { HallAccordion } from '../kit/HallAccordion';
import { HallInlineMessage, HallSwitchRow } from '../kit/rows';
import { resolveHallSettingsPermissions, usableOptions } from '../kit/rules';
import { HallGroupSettingsLayout } from './HallGroupSettingsLayout';
import { HallPublicSettingsCard } from './HallPublicSettingsCard';
import './hallBasicSettings.css';

export interface HallBasicSettingsProps {
  context: RouteContext;
  /** The sections that the page would have shown one by one. */
  basicSections: Section[];
  managementSections?: Section[];
}

/** The first half of a hall's settings. The rows of an ordinary group work whatever becomes of the others. */
export function HallBasicSettings(props: HallBasicSettingsProps) {
  const { context, basicSections, managementSections } = props;
  const groupNo = context.routeData<ChannelSettingRouteData>().channel.channelID;
  const { store, state } = useHallSettingsStore(groupNo);
  const { expanded, toggle } = useHallAccordionState(groupNo);
  const { settings, publicSetting, error, errorScope } = state;
  const options = usableOptions(state);
  const savesPublic = store.isSaving('public');
  // An older error is held back while the public setting is being saved again.
  const publicFailed = !savesPublic && errorScope === 'basic' ? hallErrorText(error) : undefined;

  // Without public fields the accordion shows neither saving nor error, since what it then
  // contains doesn't depend on the hall's settings.
  const accordion = (publicFields?: ReactNode) => (
    <HallAccordion
      id="basic"
      title="基本设置"
      open={expanded.basic}
      saving={Boolean(publicFields) && savesPublic}
      error={publicFields ? publicFailed : undefined}
      onToggle={toggle}
    >
      <HallGroupSettingsLayout
        context={context}
        basicSections={basicSections}
        managementSections={managementSections}
        publicFields={publicFields}
      />
    </HallAccordion>
  );
  // Joins three values that may each be missing into one that is there or not, so the components
  // below need no checks of their own.
  const complete = settings && publicSetting && options ? { settings, publicSetting, options } : undefined;
  let head: ReactNode = null;
  // Three cases: everything is there and the switch works; something is missing and the waiting
  // view tells so; or access was lost before any settings came, and then nothing stands above the
  // ordinary rows.
  if (complete) head = <LineupMode store={store} state={state} {...complete} />;
  else if (!(!settings && error && isHallAccessLost(error))) head = <Waiting store={store} state={state} />;
  return (
    <div className="zr-section-free zr-hall-basic-settings">
      {head}
      {accordion(complete && <PublicSettings store={store} {...complete} />)}
    </div>
  );
}

interface StoreProps {
  store: HallSettingsStore;
  state: HallSettingsState;
}

/**
 * What must have been loaded before permissions can be worked out.
 */
interface CompleteProps {
  settings: HallGroupSettings;
  publicSetting: HallPublicSetting;
  options: HallSettingsOptions;
}

function PublicSettings({
  store,
  settings,
  publicSetting,
  options,
}: Omit<StoreProps, 'state'> & CompleteProps) {
  // Worked out from the same three values as in the switch, so both go by one set of permissions.
  const permissions = permissionsOf({ settings, publicSetting, options });
  return (
    <HallPublicSettingsCard
      value={publicSetting}
      options={options}
      editable={permissions.publicSetting && !store.isRateLimited('basic')}
      onUpdate={(changes, version) => store.updatePublic(changes, version)}
    />
  );
}

function permissionsOf({ settings, publicSetting, options }: CompleteProps) {
  // Anything but an explicit true counts as no, including permissions that are missing.
  const publicEditable = publicSetting.permissions?.can_edit_public_setting === true;
  return resolveHallSettingsPermissions(settings.permissions, options, publicEditable);
}

/** In place of the switch while not everything is there. */
function Waiting({ store, state }: StoreProps) {
  const { settings, loading, error } = state;
  // Settings that are still missing count as off.
  const isOn = settings?.queue_mode.enabled === true;
  // The catch keeps a failed reload from becoming an unhandled rejection.
  const reload = () => void store.reloadAll().catch(() => {});
  let description = isOn ? '排档模式已开启，正在同步完整设置' : '正在加载排档模式操作权限';
  // An error takes the place of either text above, whether the mode is on or off.
  if (error) description = '部分排档设置加载失败，请刷新后重试';
  let message = <HallInlineMessage>正在同步群聊排档设置，普通群设置仍可使用。</HallInlineMessage>;
  // Loading is asked first: while a retry runs, the message has no retry button even if the last
  // error is still in the state.
  if (loading) {
    message = <HallInlineMessage>正在加载群聊排档设置，普通群设置仍可使用。</HallInlineMessage>;
  } else if (error) {
    message = (
      <HallInlineMessage type="error" actionTitle="重试" onAction={reload}>
        {hallErrorText(error)}
      </HallInlineMessage>
    );
  }
  // The switch appears as soon as the settings are known, but stays disabled, because the
  // permissions need the public setting and the options as well.
  return (
    <>
      {settings && (
        <div className="zr-hall-lineup-mode">
          <HallSwitchRow
            title="排档模式"
            description={description}
            checked={isOn}
            disabled
            loading={loading}
            onChange={() => {}}
          />
        </div>
      )}
      {message}
    </>
  );
}

const offQuestion =
  '关闭排档模式后，麦序、置顶卡和报备配置将暂停启用并隐藏，尚未执行的排档与排麦自动任务也会停止；已经保存的设置和历史记录不会删除。确认关闭吗？';

/** The switch that makes a group a hall. */
function LineupMode(props: StoreProps & CompleteProps) {
  const { store, state, settings } = props;
  // A write under any key but 'mode' disables the switch; the mode's own write shows as loading
  // instead. Errors with no scope or with the scope 'basic' appear below it, and others are left
  // to their own sections.
  const { error, errorScope, savingKeys } = state;
  const permissions = permissionsOf(props);
  const { enabled, version } = settings.queue_mode;
  // Turning the mode off and turning it on are separate permissions, so the current state chooses
  // which one counts.
  const mayChange = enabled ? permissions.mode : permissions.modeEnable;
  // Catches its own failures, which is why the callers can drop the promise. It sends the version
  // of the render it was created in, also when the question about turning off is answered later.
  const write = async (on: boolean) => {
    try {
      await store.setQueueMode(on, version);
      toast.success(on ? '已开启排档模式' : '已关闭排档模式');
    } catch (failure) {
      toast.error(hallErrorText(failure));
    }
  };
  const change = (on: boolean) => {
    // Turning on happens at once, whereas turning off waits for a confirmation. Without a base
    // context there is no question and so no write either.
    if (on) void write(true);
    else ZRApp.shared.baseContext?.showAlert({ content: offQuestion, onOk: () => void write(false) });
  };
  let description: string | undefined;
  // While the mode is on, the switch carries no description.
  if (!enabled) {
    description = mayChange ? '开启后显示麦序、置顶卡和报备统计配置' : '当前账号或灰度策略不允许开启';
  }
  return (
    <>
      <div className="zr-hall-lineup-mode">
        <HallSwitchRow
          title="排档模式"
          description={description}
          checked={enabled}
          disabled={!mayChange || savingKeys.some((key) => key !== 'mode') || store.isRateLimited('basic')}
          loading={store.isSaving('mode')}
          onChange={change}
        />
      </div>
      {error && (errorScope === null || errorScope === 'basic') && (
        <HallInlineMessage
          type="warning"
          actionTitle="刷新"
          onAction={() => void store.reloadAll().catch(() => {})}
        >
          {hallErrorText(error)}
        </HallInlineMessage>
      )}
    </>
  );
}
