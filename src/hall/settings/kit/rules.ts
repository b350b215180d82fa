import { isRecord } from '../../../base/Utils/jsonValues';
import type { HallGroupSettings, HallSettingsOptions } from '../../core/records/settings';
import type { HallSettingsState } from '../../core/stores/HallSettingsStore';

/** What the user may change, for each part of the screens. */
export interface HallSettingsPermissions {
  publicSetting: boolean;
  mode: boolean;
  /** To switch the lineup mode on; off is `mode` alone. */
  modeEnable: boolean;
  queue: boolean;
  topCard: boolean;
  report: boolean;
  copyQueue: boolean;
  topCardTypes: boolean;
  statisticTypes: boolean;
}

type Options = HallSettingsOptions | null | undefined;

/** `publicEditable`: the public setting allows it, too. */
export function resolveHallSettingsPermissions(
  permissions: HallGroupSettings['permissions'] | null | undefined,
  options: Options,
  publicEditable = false,
): HallSettingsPermissions {
  const can = options?.capabilities;
  const write = can?.write_enabled === true;
  const may = (right: keyof HallGroupSettings['permissions']) => write && permissions?.[right] === true;
  const mode = may('can_toggle_queue_mode');
  return {
    publicSetting: publicEditable && may('can_edit_public_setting'),
    mode,
    modeEnable: mode && can?.mode_enable_enabled === true,
    queue: may('can_edit_queue'),
    topCard: may('can_edit_top_card'),
    report: may('can_edit_report'),
    copyQueue: may('can_copy_queue') && can?.copy_enabled === true,
    topCardTypes: write && can?.top_card_types === true,
    statisticTypes: write && can?.statistic_types === true,
  };
}

/** The options, unless they belong to other settings. */
export function usableOptions({ settings, options }: HallSettingsState): HallSettingsOptions | undefined {
  return options && options.options_version === settings?.options_version ? options : undefined;
}

const capabilityOf = {
  continuity: 'queue_continuity_enabled',
  speed_priority: 'queue_speed_priority_enabled',
  bought_slot: 'queue_bought_slot_enabled',
} as const;

/** Stands under a rule that the service doesn't follow yet, or not in full. */
export function hallCapabilityNote(options: Options, kind: keyof typeof capabilityOf): string | undefined {
  if (options?.capabilities[capabilityOf[kind]] !== true) {
    return '暂未生效：服务端尚未开启该能力，保存后不会改变麦序顺序';
  }
  if (kind === 'bought_slot' && options.capabilities.queue_bought_slot_billing_enabled !== true) {
    return '买位按任务档位记任务义务（同任务排麦），更高档位可顶掉现买位者，不产生平台扣款';
  }
}

/** Whether the switch that a field depends on is on. `view` holds the settings under their first name. */
export function isHallFieldVisible(options: Options, view: object, childPath: string): boolean {
  const parent = options?.dependencies.find(({ children }) => children.includes(childPath))?.parent;
  if (parent === undefined) return true;
  const value = parent
    .split('.')
    .reduce<unknown>((record, key) => (isRecord(record) ? record[key] : undefined), view);
  return value === true;
}

export function statisticUnitLabel(unit: string | undefined): string {
  return { minute: '分', count: '个', day: '天', order: '序' }[unit ?? ''] ?? '';
}

/** How decimal settings are stored: "5" as "5.00", and "1.239" as "1.23". */
export function formatTwoDecimals(value: string | number): string {
  const text = String(value).trim();
  if (!text || !Number.isFinite(Number(text))) return '';
  const [whole, fraction = ''] = text.split('.');
  return `${whole}.${fraction.padEnd(2, '0').slice(0, 2)}`;
}
