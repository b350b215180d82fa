/*
 * Shows the dialog in which a friend's labels are searched, created and ticked. The typed text
 * lives here, while labels, ticks, loading and saving come from the view model, which is called
 * for each action. One normalized name serves both as the filter for the list and as the name of a
 * new label. Ticks change nothing on the service until they are confirmed, whereas creating a
 * label saves at once.
 */
import { Button, Input, type InputRef } from 'antd';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { Checkbox } from '../../base/Components/Form/Checkbox';
import type { Placing } from '../../base/Components/Layer/beside';
import { Layer } from '../../base/Components/Layer/Layer';
import { Icon } from '../../base/Components/Look/Icon';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { isComposing } from '../../base/Utils/isComposing';
import type { UserLabelsVM } from './UserLabelsVM';
import { normalizeUserLabelName, USER_LABEL_NAME_MAX_LENGTH } from './userLabels';
import { userLabelsPopoverPosition } from './userLabelsPopoverPosition';
import './userLabels.css';

interface UserLabelsPopoverProps {
  vm: UserLabelsVM;
  /** The row that it belongs to. */
  anchor: RefObject<HTMLElement | null>;
}

/** Searches, makes and ticks labels. */
export function UserLabelsPopover({ vm, anchor }: UserLabelsPopoverProps) {
  const { labels, saving } = vm;
  const { loading, error } = vm.reading;
  const field = useRef<InputRef>(null);
  const [text, setText] = useState('');
  const name = normalizeUserLabelName(text);
  // Compares the normalized text, so "  夜场   主持 " does not count as new when "夜场 主持" exists.
  const isNew = !!name && !labels.some((label) => label.name === name);
  // Without a finished reading `labels` may be empty or old, so neither a new name nor a choice
  // could be judged against it.
  const fixed = saving || loading || !!error;

  // A field that was disabled meanwhile has lost the focus.
  useEffect(() => {
    if (!fixed) field.current?.focus({ preventScroll: true });
  }, [fixed]);

  const create = async () => {
    // After a failure the text stays for another try; after a success the cleared field lets the
    // whole list show again.
    if (await vm.create(name)) setText('');
  };

  return (
    <Layer
      anchor={anchor}
      place={place}
      role="dialog"
      label="添加标签"
      className="zr-userlabels"
      focus="none"
      onDismiss={() => vm.hide()}
    >
      <Input
        ref={field}
        className="zr-userlabels-search"
        prefix={<Icon name="search" size={16} />}
        placeholder="搜索或创建标签"
        aria-label="搜索或创建标签"
        maxLength={USER_LABEL_NAME_MAX_LENGTH}
        disabled={fixed}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onPressEnter={(event) => {
          // Enter may also just end the input method's composition, which must not create a label
          // from half-typed text.
          if (isNew && !isComposing(event)) create();
        }}
      />
      <div className="zr-userlabels-list">
        {loading && <Loading text="正在加载标签…" />}
        {error && <Failed message={error} onRetry={() => vm.show()} />}
        {!loading && !error && <Labels vm={vm} name={name} isNew={isNew} onCreate={create} />}
      </div>
      <div className="zr-userlabels-buttons">
        <Button size="small" disabled={saving} onClick={() => vm.hide()}>
          取消
        </Button>
        <Button size="small" type="primary" disabled={fixed} onClick={() => vm.confirm()}>
          确认
        </Button>
      </div>
    </Layer>
  );
}

interface LabelsProps {
  vm: UserLabelsVM;
  name: string;
  /** No label has this name. */
  isNew: boolean;
  onCreate: () => void;
}

function Labels({ vm, name, isNew, onCreate }: LabelsProps) {
  const { labels, selectedIDs, saving } = vm;
  // An empty name is contained in every name, so an empty field shows the full list.
  const shown = labels.filter((label) => label.name.includes(name));
  // This is reached just when nothing is typed and there are no labels: a typed name is either new
  // or that of a label, which then passes the filter itself.
  if (!shown.length && !isNew) return <Empty text="还没有标签，输入名称即可创建" />;
  return (
    <>
      {isNew && (
        <button type="button" className="zr-userlabels-line is-new" disabled={saving} onClick={onCreate}>
          <Icon name="plus" size={16} />
          <span title={name}>{`创建新标签“${name}”`}</span>
        </button>
      )}
      {shown.map((label) => {
        const selected = selectedIDs.includes(label.id);
        return (
          <label key={label.id} className="zr-userlabels-line">
            <input
              type="checkbox"
              checked={selected}
              disabled={saving}
              onChange={() => vm.toggle(label.id)}
            />
            <span title={label.name}>{label.name}</span>
            <Checkbox checked={selected} />
          </label>
        );
      })}
    </>
  );
}

/** Above the row the foot stays in its place, however short the list is. */
const place: Placing = (row, _, view) => {
  const { left, top, width, maxHeight, above } = userLabelsPopoverPosition(row, view.width, view.height);
  // Above the row the lower edge is fixed instead of the upper one. In a window 900 high, with top
  // 499 and a maximum height of 294, `bottom` is 107, so a short list shrinks from the top and
  // still ends right over the row.
  const upright = above ? { bottom: window.innerHeight - top - maxHeight } : { top };
  return { left, width, maxHeight, ...upright, side: above ? 'top' : 'bottom' };
};
