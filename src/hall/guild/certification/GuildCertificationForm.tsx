/*
 * Draws the two-step certification form over a CertificationFormVM, which holds the values, files,
 * step, busy flag and error. The outer component creates one view model per state of the record
 * and lets it reach the latest callbacks through a ref. Fields write into the view model by name,
 * and pictures go in as files. Step one is saved, either to finish or to continue; step two is
 * submitted.
 */
import { Button, Input } from 'antd';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { Provider } from '../../../base/Service/Provider';
import { useLeave } from '../../../base/Service/unsent';
import { isComposing } from '../../../base/Utils/isComposing';
import type { GuildCertificationApplication } from '../../core/records/guild';
import { useAsset, useObjectURL } from '../useAsset';
import { CertificationFormVM, type CertificationRepository, type FormHost } from './CertificationFormVM';
import { type AssetPurpose, type CertificationValues, LONGEST } from './rules';
import './guildCertificationForm.css';

interface GuildCertificationFormProps extends FormHost {
  certification: GuildCertificationApplication;
  repository: CertificationRepository;
}

/** The guild in a first step, the company behind it in a second. */
export function GuildCertificationForm(props: GuildCertificationFormProps) {
  const { certification, repository } = props;
  // The view model outlives many renders of the parent, so it gets a function that reads this ref
  // instead of the props of its first render.
  const host = useRef<FormHost>(props);
  // Has no dependency list on purpose: it runs after every render, so the ref holds the props last
  // committed.
  useEffect(() => {
    host.current = props;
  });
  // These three make up the key. A record that goes from a:UNSUBMITTED:1 to a:UNSUBMITTED:2 gets a
  // new view model, and the fields start over from the new record. While the key stays the same, a
  // render of the parent leaves the typed text alone.
  const { application_id: id = 'new', status, version } = certification;
  return (
    <Provider
      key={`${id}:${status}:${version}`}
      create={() => new CertificationFormVM(certification, repository, () => host.current)}
      render={(vm) => <Form vm={vm} />}
    />
  );
}

function Form({ vm }: { vm: CertificationFormVM }) {
  const { step, busy, error } = vm;
  const leave = useLeave(vm.isWritten, vm.cancel);
  const form = useRef<HTMLFormElement>(null);
  // Remembers the step that was last drawn. At first it equals the current one, so mounting the
  // form does not move the focus here; only a change of step does.
  const shown = useRef(step);
  useEffect(() => {
    // The button that was pressed has gone.
    if (shown.current !== step) form.current?.querySelector('input')?.focus();
    shown.current = step;
  }, [step]);
  const onKeyDown = (event: KeyboardEvent) => {
    // While text is being composed, Escape belongs to the input method and must not close the
    // form. While a request is running, it is ignored as well.
    if (event.key !== 'Escape' || busy || isComposing(event)) return;
    event.preventDefault();
    // Keeps the key from React handlers further up, so that one press does not also close whatever
    // surrounds the form.
    event.stopPropagation();
    leave();
  };
  return (
    <form
      ref={form}
      className="zr-guild-form"
      noValidate
      onKeyDown={onKeyDown}
      onSubmit={(event) => {
        // Without this the browser would send the form itself and load a new page. Enter in step
        // one takes this way too and saves with "finish"; "下一步" is a plain button and saves with
        // "continue" from its own click handler.
        event.preventDefault();
        void (step === 1 ? vm.save('finish') : vm.submit());
      }}
    >
      <ol className="zr-guild-steps" aria-label="公会认证进度">
        <li className="is-done" aria-current={step === 1 ? 'step' : undefined}>
          <i>1</i>填写公会信息
        </li>
        <li className={step === 2 ? 'is-done' : ''} aria-current={step === 2 ? 'step' : undefined}>
          <i>2</i>填写企业信息
        </li>
      </ol>
      {step === 1 ? <GuildFields vm={vm} /> : <CompanyFields vm={vm} />}
      {error && (
        <p className="zr-guild-form-error" role="alert">
          {error}
        </p>
      )}
      {/* By their own key: "上一步" would turn into "提交" while it is still being pressed, and hand the form in. */}
      <div key={step} className="zr-guild-form-foot">
        {step === 1 ? (
          <>
            <Button htmlType="submit" disabled={busy}>
              {busy ? '保存中…' : '提交'}
            </Button>
            <Button type="primary" disabled={busy} onClick={() => void vm.save('continue')}>
              {busy ? '保存中…' : '下一步'}
            </Button>
          </>
        ) : (
          <>
            <Button disabled={busy} onClick={vm.back}>
              上一步
            </Button>
            <Button type="primary" htmlType="submit" disabled={busy}>
              {busy ? '正在提交…' : '认证'}
            </Button>
          </>
        )}
      </div>
    </form>
  );
}

interface TextProps {
  vm: CertificationFormVM;
  field: keyof CertificationValues;
  label: string;
  /**
   * What screen readers announce; it falls back to the visible label and is given only where the
   * two differ.
   */
  name?: string;
  note?: string | false;
  /**
   * Only switches off the browser's autocompletion. The characters typed remain visible.
   */
  secret?: boolean;
}

function Text({ vm, field, label, name = label, note, secret }: TextProps) {
  return (
    <div className="zr-guild-field">
      <span>{label}</span>
      <Input
        aria-label={name}
        value={vm.values[field]}
        maxLength={LONGEST[field]}
        placeholder={`请输入${label}`}
        autoComplete={secret ? 'off' : undefined}
        onChange={({ target }) => vm.type({ [field]: target.value })}
      />
      {note && <small>{note}</small>}
    </div>
  );
}

function GuildFields({ vm }: { vm: CertificationFormVM }) {
  // The id of a logo uploaded earlier, if there is one. It is fetched for the preview and also
  // decides the hint under the label.
  const { logo_asset_id: stored } = vm.application;
  const { url } = useAsset(stored ?? '', (id) => vm.repository.getMyGuildAsset(id));
  const chosen = useObjectURL(vm.files.logo);
  // A newly chosen file wins over the stored picture. The test is on the file and not on its URL,
  // so the old logo is not shown for a file whose URL is not there yet.
  const preview = vm.files.logo ? chosen : url;
  return (
    <>
      <Text vm={vm} field="guildName" label="公会名称" />
      <Text vm={vm} field="platformGuildId" label="公会ID" />
      <PictureField vm={vm} purpose="logo" name="公会 LOGO">
        <span>
          公会LOGO
          <small>{vm.files.logo?.name ?? (stored ? '已上传，可重新选择' : '请上传公会LOGO')}</small>
        </span>
        {preview && <img src={preview} alt="公会 LOGO 预览" />}
      </PictureField>
    </>
  );
}

function CompanyFields({ vm }: { vm: CertificationFormVM }) {
  // Only a newly chosen licence gets a preview here; a stored one is mentioned in the hint. The
  // stored ID number is known in masked form only and cannot refill its field, hence the note to
  // type it again.
  const { license_asset_id: stored, legal_representative_id_masked: masked } = vm.application;
  const file = vm.files.license;
  const preview = useObjectURL(file);
  const hint = stored ? '已上传，可重新选择' : '图片不超过 4M，支持JPG、PNG、JPEG';
  return (
    <div className="zr-guild-company">
      <Text vm={vm} field="companyName" label="公司名称" />
      <PictureField vm={vm} purpose="license" name="企业营业执照">
        <span>企业营业执照</span>
        {preview ? <img src={preview} alt="企业营业执照预览" /> : <Icon name="image" size={40} />}
        <small>{file?.name ?? hint}</small>
      </PictureField>
      <Text vm={vm} field="legalRepresentativeName" label="法人姓名" secret />
      <Text
        vm={vm}
        field="legalRepresentativeId"
        label="法人身份证号码"
        name="法人身份证号"
        note={!!masked && '为保护隐私，请重新输入完整证件号'}
        secret
      />
    </div>
  );
}

interface PictureFieldProps {
  vm: CertificationFormVM;
  purpose: AssetPurpose;
  name: string;
  children: React.ReactNode;
}

/** The whole card is the button. */
function PictureField({ vm, purpose, name, children }: PictureFieldProps) {
  // A label passes clicks on to the input inside it, so the picture and the texts open the file
  // dialog too. `accept` only narrows what that dialog offers and does not rule out other types.
  return (
    <label className={`zr-guild-picture is-${purpose}`}>
      {children}
      <input
        type="file"
        className="zr-visually-hidden"
        aria-label={name}
        accept="image/jpeg,image/png"
        disabled={vm.busy}
        onChange={({ target }) => {
          // Has to come before the reset, which empties `files`. The File already handed over
          // stays usable, and an empty choice is passed on as undefined.
          vm.choose(purpose, target.files?.[0]);
          // The same file may be chosen again.
          target.value = '';
        }}
      />
    </label>
  );
}
