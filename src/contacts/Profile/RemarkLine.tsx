/*
 * Shows the remark as a button that turns into a field when pressed; Enter or leaving the field
 * saves it through the view model. While a saved remark is unconfirmed, the button is disabled and
 * a notice offers to read the profile again.
 */
import { Button, Input, type InputRef } from 'antd';
import { useRef } from 'react';
import { useUnsent } from '../../base/Service/unsent';
import { isComposing } from '../../base/Utils/isComposing';
import type { ContactProfileVM } from './ContactProfileVM';

/** What the user calls this friend, changed in place. */
export function RemarkLine({ vm }: { vm: ContactProfileVM }) {
  const input = useRef<InputRef>(null);
  const { editingRemark, remarkDraft, savingRemark, remark, remarkReadback: unconfirmed } = vm;
  // Compared after trimming, as saveRemark() does: with 老顾 saved, a draft with spaces around it
  // isn't unsent, but 顾 is.
  useUnsent(editingRemark && !savingRemark && remarkDraft.trim() !== remark);
  // After a successful save the field is gone and the ref is null, so nothing is focused.
  const enter = async () => {
    await vm.saveRemark();
    // Still there when saving has failed; while it was disabled it lost the focus.
    input.current?.focus();
  };
  return (
    <div className="zr-contactprofile-remark">
      <div className="zr-contactprofile-remark-row">
        <span className="zr-contactprofile-remark-label">设置备注</span>
        {editingRemark ? (
          <Input
            ref={input}
            aria-label="设置备注"
            autoFocus
            maxLength={20}
            value={remarkDraft}
            disabled={savingRemark}
            onChange={({ target }) => vm.changeDraft(target.value)}
            onPressEnter={(event) => {
              // An Enter that only accepts a suggestion of the input method must not save a
              // half-written remark.
              if (!isComposing(event)) enter();
            }}
            onBlur={() => vm.saveRemark()}
          />
        ) : (
          <button
            type="button"
            className={remark ? undefined : 'is-empty'}
            disabled={!!unconfirmed}
            title={remark || undefined}
            onClick={() => vm.editRemark()}
          >
            {remark || '点击设置备注'}
          </button>
        )}
      </div>
      {unconfirmed ? (
        <div className="zr-contactprofile-remark-notice" role="alert">
          <span className="zr-contactprofile-remark-message">
            {unconfirmed.message}。已提交备注：{unconfirmed.remark || '（空）'}
          </span>
          <Button size="small" disabled={savingRemark} onClick={() => vm.retryRemarkReadback()}>
            重新读取
          </Button>
        </div>
      ) : null}
    </div>
  );
}
