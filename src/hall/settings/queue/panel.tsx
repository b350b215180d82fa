import type { Version } from '../../core/records/common';
import type {
  HallNumberRange,
  HallQueueRuleGroup,
  HallQueueSettings,
  HallSettingsOptions,
} from '../../core/records/settings';
import { HallNumberField } from '../kit/HallNumberField';
import { HallSwitchRow } from '../kit/rows';
import { formatTwoDecimals, isHallFieldVisible, statisticUnitLabel } from '../kit/rules';

export interface QueuePanelProps<Group extends HallQueueRuleGroup> {
  value: HallQueueSettings;
  /** The rules of the group once all that is on its way has been stored: what bounds the next number. */
  expected: HallQueueSettings[Group];
  options: HallSettingsOptions;
  editable: boolean;
  /** Whether the write of that name is on its way. */
  saving: (key: string) => boolean;
  /** Writes fields of the panel's group. Only with `rethrow` does the caller learn of a failure, too. */
  onUpdate: (
    row: QueueRow,
    changes: Partial<HallQueueSettings[Group]>,
    rethrow?: boolean,
    version?: Version,
  ) => Promise<void>;
}

/** What a write is called: for its row, and for the user. */
export interface QueueRow {
  key: string;
  title: string;
  /** A text that stays where it was typed when it can't be stored. */
  typedStays?: boolean;
}

type FieldOf<Rules, Kind> = { [Key in keyof Rules]: Rules[Key] extends Kind ? Key : never }[keyof Rules] &
  string;

interface RowOptions {
  description?: string;
  /** Shown only while the service's list of dependencies says so. */
  depends?: boolean;
}

interface NumberRowOptions extends RowOptions {
  prefix?: string;
  inputLabel?: string;
  rangeHint?: string;
}

/** The rows of one group of rules. Each stores its own field at once. */
export function queueRows<Group extends HallQueueRuleGroup>(group: Group, props: QueuePanelProps<Group>) {
  type Rules = HallQueueSettings[Group];
  const { value, options, editable, saving, onUpdate } = props;
  const rules = value[group];
  const changesOf = (field: string, next: unknown) => ({ [field]: next }) as Partial<Rules>;
  const isHidden = (field: string, depends = false) =>
    depends && !isHallFieldVisible(options, { queue: value }, `queue.${group}.${field}`);
  const common = (key: string, field: string, { description, depends }: RowOptions) => ({
    description,
    hidden: isHidden(field, depends),
    disabled: !editable,
    loading: saving(key),
  });

  return {
    isHidden,

    toggle: (
      title: string,
      field: FieldOf<Rules, boolean>,
      key: string,
      row: RowOptions & { accented?: boolean; changes?: (on: boolean) => Partial<Rules> } = {},
    ) => (
      <HallSwitchRow
        key={key}
        {...common(key, field, row)}
        title={title}
        checked={rules[field] === true}
        accentWhenChecked={row.accented}
        onChange={(on) => void onUpdate({ key, title }, row.changes?.(on) ?? changesOf(field, on))}
      />
    ),

    whole: (
      title: string,
      field: FieldOf<Rules, number>,
      key: string,
      range: HallNumberRange & { unit?: string },
      { prefix, inputLabel, rangeHint, ...row }: NumberRowOptions = {},
    ) => (
      <HallNumberField
        key={key}
        {...common(key, field, row)}
        {...{ title, prefix, inputLabel, rangeHint }}
        value={rules[field] as number}
        min={range.min}
        max={range.max}
        step={range.step}
        suffix={statisticUnitLabel(range.unit)}
        concurrencyToken={value.version}
        onCommit={(text, token) => onUpdate({ key, title }, changesOf(field, Number(text)), true, token)}
      />
    ),

    value: (
      title: string,
      field: FieldOf<Rules, string>,
      key: string,
      { inputLabel, ...row }: NumberRowOptions = {},
    ) => {
      const { min, max, step } = options.numbers.decimal;
      return (
        <HallNumberField
          key={key}
          {...common(key, field, row)}
          {...{ title, inputLabel }}
          value={rules[field] as string}
          min={Number(min)}
          max={Number(max)}
          step={Number(step)}
          precision={2}
          concurrencyToken={value.version}
          onCommit={(text, token) =>
            onUpdate({ key, title }, changesOf(field, formatTwoDecimals(text)), true, token)
          }
        />
      );
    },
  };
}
