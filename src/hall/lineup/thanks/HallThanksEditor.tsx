/*
 * A dialog in two steps: a searchable list of members to tick, then a form that says what they are
 * thanked for. The members and the chosen uids belong to the caller and come in as props, while
 * the fields, the error and the current step are state here. Submitting validates first and then
 * hands tidied fields to `onSubmit`, whose rejection becomes text in the form. Both steps hang on
 * the same component, so going back to the members keeps what was written.
 */
import { Button } from 'antd';
import { useState } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { Checkbox } from '../../../base/Components/Form/Checkbox';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { useChanged, useLeave } from '../../../base/Service/unsent';
import { useBusy } from '../../../base/Utils/useBusy';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { hallWriteErrorText } from '../../core/api/HallApiError';
import { HallModal } from '../../core/views/HallModal';
import { HallSearchField } from '../../core/views/HallSearchField';
import { moveInEntries } from '../../core/views/moveInEntries';
import { type HallThanksFields, validateHallThanksFields } from '../rules/thanks';
import type { HallThanksMember } from './HallThanksClient';

interface HallThanksEditorProps {
  members: HallThanksMember[];
  selected: string[];
  onToggle: (uid: string) => void;
  onClear: () => void;
  loading: boolean;
  error: string;
  onRetry: () => void;
  onCancel: () => void;
  /** A rejection is told in the form. */
  onSubmit: (fields: HallThanksFields) => Promise<void>;
}

const empty: HallThanksFields = { title: '', today_waves: '0', week_waves: '0', remarks: '' };

/** First who is thanked, then for what. */
export function HallThanksEditor(props: HallThanksEditorProps) {
  const { onSubmit } = props;
  // False is the step of the members, true the form; the form's button for going back only turns
  // this round.
  const [writing, setWriting] = useState(false);
  const [fields, setFields] = useState(empty);
  const [error, setError] = useState('');
  const [saving, run] = useBusy();
  // One way out serves both steps. Only the fields are watched for changes, so ticked members
  // alone don't count as something written.
  const leave = useLeave(useChanged(fields), props.onCancel);
  // This return must stay below the hooks: React needs the same ones in the same order on both
  // steps.
  if (!writing) return <MemberStep {...props} onCancel={leave} onNext={() => setWriting(true)} />;

  const submit = () => {
    const refusal = validateHallThanksFields(fields);
    // Set even when nothing is refused, so that the message of an earlier try goes away before
    // sending.
    setError(refusal);
    if (refusal) return;
    // Both \r\n and a lone \r become \n, so "a\r\nb" is sent as "a\nb", two lines, as the counter
    // below would count it.
    const remarks = fields.remarks.replace(/\r\n?/g, '\n');
    // Success needs no step here, since the caller takes the editor away. A failure leaves the
    // form open with its fields, ready for another try.
    void run(
      () => onSubmit({ ...fields, title: fields.title.trim(), remarks }),
      () => {},
      (failure) => setError(hallWriteErrorText(failure, '保存失败，请重试')),
    );
  };
  // Shared by the inputs and the textarea. They are locked while saving, so the form can't drift
  // from what was sent, and typing clears the last error because it may no longer hold.
  const field = (name: keyof HallThanksFields) => ({
    value: fields[name],
    disabled: saving,
    onChange: ({ target }: { target: { value: string } }) => {
      setError('');
      setFields({ ...fields, [name]: target.value });
    },
  });
  // Splitting an empty text still gives one part, hence the separate 0. "a\nb" counts as 2, and so
  // does "a\n", whose second line is empty.
  const lines = fields.remarks ? fields.remarks.split('\n').length : 0;
  return (
    <HallModal
      className="zr-hall-thanks-editor"
      title="编辑感谢信息"
      closable={!saving}
      busy={saving}
      onClose={leave}
      footer={
        <>
          <Button disabled={saving} onClick={() => setWriting(false)}>
            上一步
          </Button>
          <Button type="primary" disabled={saving} onClick={submit}>
            {saving ? '正在保存…' : '确定'}
          </Button>
        </>
      }
    >
      <div className="zr-hall-thanks-waves">
        <label className="zr-hall-thanks-field">
          今日波数
          <span>
            <input inputMode="decimal" maxLength={11} {...field('today_waves')} />波
          </span>
        </label>
        <label className="zr-hall-thanks-field">
          本周波数
          <span>
            <input inputMode="decimal" maxLength={11} {...field('week_waves')} />波
          </span>
        </label>
      </div>
      <label className="zr-hall-thanks-field">
        名称
        <input placeholder="请输入名称" aria-label="感谢名称" {...field('title')} />
      </label>
      <label className="zr-hall-thanks-field is-remarks">
        备注
        <textarea placeholder="请输入需要编辑的信息" aria-label="感谢备注" {...field('remarks')} />
        <small>{lines}/15</small>
      </label>
      {error && <p role="alert">{error}</p>}
    </HallModal>
  );
}

/**
 * The first step keeps nothing but the search word, which starts afresh whenever the user comes
 * back from the form. The choice lies with the caller, so members hidden by a search stay chosen.
 * Going on is locked while the list loads, after it failed, and as long as nobody is chosen.
 */
function MemberStep(props: HallThanksEditorProps & { onNext: () => void }) {
  const { members, selected, onToggle, onClear, loading, error, onRetry, onCancel, onNext } = props;
  const [keyword, setKeyword] = useState('');
  // Both sides are compared in lower case, so "AN" finds "Anna". A blank keyword is part of every
  // name and so filters nobody out.
  const wanted = keyword.trim().toLocaleLowerCase();
  const found = members.filter(({ name }) => name.toLocaleLowerCase().includes(wanted));
  return (
    <HallModal
      className="zr-hall-thanks-members"
      title="选择感谢主播"
      width={307}
      onClose={onCancel}
      footer={
        <>
          <Button onClick={onClear}>清空</Button>
          <Button type="primary" disabled={loading || !!error || !selected.length} onClick={onNext}>
            下一步
          </Button>
        </>
      }
    >
      <HallSearchField value={keyword} label="搜索名称" placeholder="搜索名称" onChange={setKeyword} />
      <fieldset aria-label="感谢主播" onKeyDown={moveInEntries}>
        {loading && <Loading text="正在加载群成员…" />}
        {!loading && error && <Failed message={error} onRetry={onRetry} />}
        {!loading &&
          !error &&
          found.map(({ uid, name }) => (
            <label key={uid}>
              <input
                type="checkbox"
                className="zr-hall-thanks-pick"
                aria-label={`感谢${name}`}
                checked={selected.includes(uid)}
                onChange={() => onToggle(uid)}
              />
              <Checkbox checked={selected.includes(uid)} />
              <ZRAvatar channel={new Channel(uid, ChannelTypePerson)} />
              {name}
            </label>
          ))}
        {!loading && !error && !found.length && <p>{members.length ? '没有匹配的主播' : '暂无群成员'}</p>}
      </fieldset>
    </HallModal>
  );
}
