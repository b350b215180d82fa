/*
 * Draws the dialog for writing a moment: text, pictures or a film, who may see it and who is
 * reminded. A PublisherVM made for each opening holds all of that state; the components here read
 * it, write back through set() or its methods, and lock their controls by its flags.
 * MomentPublisher owns the dialog and Content its inside, including the hidden file inputs and the
 * people picker, which the advanced panel opens without containing them. Closing goes through the
 * model's cancel(), not straight to onCancel.
 */
import { Button, Input, Modal, Progress, Select } from 'antd';
import { type ReactNode, type RefObject, useRef } from 'react';
import { Icon } from '../../base/Components/Look/Icon';
import { IconButton } from '../../base/Components/Look/IconButton';
import { unseenTitle } from '../../base/Components/Look/unseenTitle';
import { WhenOpened } from '../../base/Components/Look/WhenOpened';
import { Provider } from '../../base/Service/Provider';
import { useUnsent } from '../../base/Service/unsent';
import { ZRApp } from '../../base/Service/ZRApp';
import { keepingFocus } from '../../base/Utils/noteFocus';
import { PICTURE_TYPES } from '../model/mediaRules';
import { hasChosenRange, MOMENT_PRIVACY_OPTIONS } from '../model/privacy';
import {
  MOST_CHARACTERS,
  MOST_RANGE_UIDS,
  MOST_REMIND_UIDS,
  MOST_TEXT_BYTES,
  utf8ByteLength,
} from '../model/publishRules';
import { MOST_IMAGES } from '../model/records';
import { type PickedMedia, PublisherVM } from '../PublisherVM';
import { MomentsPeoplePicker } from './MomentsPeoplePicker';
import './momentPublisher.css';

interface MomentPublisherProps {
  open: boolean;
  onCancel: () => void;
  onPublished: () => void;
}

/** Writes a new moment. */
export function MomentPublisher({ open, onCancel, onPublished }: MomentPublisherProps) {
  // The dialog's onCancel stands outside of the Provider and can't get the model from there, so it
  // is kept here too. Until the first one is made there is nothing to cancel, hence the optional
  // call.
  const model = useRef<PublisherVM>(undefined);
  const create = () => {
    model.current = new PublisherVM(onCancel, onPublished);
    return model.current;
  };
  return (
    <WhenOpened open={open}>
      {(isOpen) => (
        <Modal
          className="zr-publisher"
          title={unseenTitle('发布朋友圈')}
          open={isOpen}
          width={371}
          centered
          closable={false}
          mask={{ closable: false }}
          footer={null}
          // Each moment is begun anew.
          destroyOnHidden
          onCancel={() => model.current?.cancel()}
        >
          <Provider create={create} render={(vm) => <Content vm={vm} />} />
        </Modal>
      )}
    </WhenOpened>
  );
}

type Chooser = RefObject<HTMLInputElement | null>;

function Content({ vm }: { vm: PublisherVM }) {
  const pictures = useRef<HTMLInputElement>(null);
  const film = useRef<HTMLInputElement>(null);
  const more = useRef<HTMLButtonElement>(null);
  // The panel takes the focus with it when it goes, so the button that opened it gets it back.
  // Without this, keyboard users would be left nowhere in the dialog.
  const closeAdvanced = () => {
    vm.set({ advancedOpen: false });
    more.current?.focus();
  };
  const { busy, readsMedia, media, progress, error } = vm;
  useUnsent(vm.isWritten);
  // Two degrees of locking: while media are being read, only media and publishing are off, and
  // text and range can still be changed. While busy those are locked as well.
  const isOff = busy || readsMedia;
  // A moment of text alone has no upload to measure, so it gets no bar; the main button still
  // shows the percentage.
  const uploads = busy && media.length > 0;
  // The text box's maxLength counts UTF-16 units, not characters. Some characters, such as most
  // emoji, take two units, so 2000 of them need the full 4000. The limits in characters and bytes
  // are thus not enforced by the box itself.
  return (
    <>
      <IconButton
        ref={more}
        className="zr-publisher-more"
        icon="more"
        label="高级设置"
        active={vm.advancedOpen}
        disabled={busy}
        onClick={() => vm.set({ advancedOpen: !vm.advancedOpen })}
      />
      <Input.TextArea
        variant="borderless"
        autoFocus
        autoSize={{ minRows: 4, maxRows: 9 }}
        maxLength={4000}
        placeholder="分享新鲜事..."
        aria-label="动态正文，最多2000字及6000字节"
        disabled={busy}
        value={vm.text}
        onChange={(event) => vm.set({ text: event.target.value })}
      />
      <div className={isOff ? 'zr-publisher-media is-off' : 'zr-publisher-media'}>
        {media.map((item) => (
          <Picked
            key={item.objectURL}
            item={item}
            disabled={isOff}
            onRemove={() => keepingFocus(() => vm.remove(item))}
          />
        ))}
        {!vm.film && media.length < MOST_IMAGES && (
          <button
            type="button"
            className="zr-publisher-add"
            aria-label="添加图片"
            disabled={isOff}
            onClick={() => pictures.current?.click()}
          >
            <Icon name="plus" size={22} />
          </button>
        )}
      </div>
      {uploads && <Progress className="zr-publisher-progress" percent={progress} aria-label="媒体上传进度" />}
      {error && (
        <p className="zr-publisher-error" role="alert">
          <Icon name="alert" size={16} />
          {error}
        </p>
      )}
      <div className="zr-publisher-range">
        <Icon name="visibility-visible" size={18} />
        谁可以看
        <Select
          aria-label="谁可以看"
          value={vm.privacyType}
          options={MOMENT_PRIVACY_OPTIONS}
          disabled={busy}
          onChange={(type) => vm.setPrivacy(type)}
        />
      </div>
      <div className="zr-publisher-buttons">
        <Button disabled={vm.stage === 'publishing'} onClick={() => vm.cancel()}>
          {vm.stage === 'uploading' ? '取消上传' : '取消'}
        </Button>
        <Button type="primary" disabled={isOff} onClick={() => vm.publish()}>
          {mainLabel(vm)}
        </Button>
      </div>
      {vm.advancedOpen && <Advanced vm={vm} pictures={pictures} film={film} onClose={closeAdvanced} />}
      <FileChooser
        chooser={pictures}
        label="选择图片"
        accept={PICTURE_TYPES}
        multiple
        disabled={isOff}
        onChoose={(files) => vm.addPictures(files)}
      />
      <FileChooser
        chooser={film}
        label="选择视频"
        accept="video/mp4"
        disabled={isOff}
        onChoose={([file]) => vm.addFilm(file)}
      />
      <MomentsPeoplePicker
        open={!!vm.picker}
        title={pickerTitle(vm)}
        most={vm.picker === 'remind' ? MOST_REMIND_UIDS : MOST_RANGE_UIDS}
        chosen={vm.picker === 'remind' ? vm.remindUIDs : vm.privacyUIDs}
        onConfirm={(uids) => vm.choose(uids)}
        onCancel={() => vm.set({ picker: undefined })}
      />
    </>
  );
}

/**
 * While no picker is open the range title comes out, which nobody sees as the picker is closed
 * then. Apart from the reminder, only 'prohibit' names people to leave out; every other type asks
 * for those who may see it.
 */
function pickerTitle({ picker, privacyType }: PublisherVM): string {
  if (picker === 'remind') return '提醒谁看';
  return privacyType === 'prohibit' ? '选择不可见联系人' : '选择可见范围';
}

/**
 * The order matters: reading media comes before publishing, and an old error shows only when
 * neither is going on. In the first two cases the button is off, so "重试发布" and "确定" are the labels
 * that can be clicked, and both call publish().
 */
function mainLabel({ readsMedia, busy, progress, error }: PublisherVM): string {
  if (readsMedia) return '媒体处理中…';
  if (busy) return `发布中 ${progress}%`;
  return error ? '重试发布' : '确定';
}

interface PickedProps {
  item: PickedMedia;
  disabled: boolean;
  onRemove: () => void;
}

/**
 * A cover is what marks an item as a film; there is no other sign. An item without one is drawn as
 * a picture.
 */
function Picked({ item: { objectURL, cover }, disabled, onRemove }: PickedProps) {
  return (
    <div className={cover ? 'zr-publisher-item is-film' : 'zr-publisher-item'}>
      {cover ? (
        // biome-ignore lint/a11y/useMediaCaption: people's own films come without captions
        <video src={objectURL} poster={cover.objectURL} controls playsInline />
      ) : (
        <img className="zr-picture" src={objectURL} alt="待发布图片" draggable={false} />
      )}
      <button type="button" aria-label="移除媒体" disabled={disabled} onClick={onRemove}>
        <Icon name="close" size={14} />
      </button>
    </div>
  );
}

interface FileChooserProps {
  chooser: Chooser;
  label: string;
  accept: string;
  multiple?: boolean;
  disabled: boolean;
  /**
   * Gets an empty array when the input holds no files. The film chooser takes the first entry, so
   * it may pass undefined on to addFilm.
   */
  onChoose: (files: File[]) => void;
}

/**
 * What isn't named here (accept, multiple, disabled) goes to the input as it is. The input stays
 * hidden and is opened by a click() on the ref from some visible button.
 */
function FileChooser({ chooser, label, onChoose, ...input }: FileChooserProps) {
  return (
    <input
      ref={chooser}
      type="file"
      hidden
      aria-label={label}
      {...input}
      onChange={({ target }) => {
        // The spread copies the files into an array of their own before the reset below empties
        // the input's selection.
        onChoose([...(target.files ?? [])]);
        // So that the same file can be chosen again.
        target.value = '';
      }}
    />
  );
}

interface AdvancedProps {
  vm: PublisherVM;
  pictures: Chooser;
  film: Chooser;
  onClose: () => void;
}

/** Beside the dialog: what few moments need. */
function Advanced({ vm, pictures, film, onClose }: AdvancedProps) {
  const { text, media, privacyType, privacyUIDs, remindUIDs, busy } = vm;
  const isOff = busy || vm.readsMedia;
  // Closing first is fine because the inputs belong to Content and outlive this panel. Both steps
  // run within the user's click, without waiting in between: browsers open a file dialog only as
  // the result of a user's action.
  const choose = (chooser: Chooser) => () => {
    onClose();
    chooser.current?.click();
  };
  // Only 'internal' needs somebody chosen before reminders make sense, as an empty list lets
  // nobody see the moment. An empty list under 'prohibit' leaves nobody out and doesn't block
  // them.
  const lacksRange = privacyType === 'internal' && !privacyUIDs.length;
  // The first text that isn't empty or false wins. The reasons why nobody can be reminded come
  // before the names, so people chosen earlier aren't shown while the range rules them out. An
  // empty selection gives '' and falls through to the last text.
  const remindText =
    (privacyType === 'private' && '私密动态不可提醒') ||
    (lacksRange && '请先选择可见联系人') ||
    summarizeContactNames(remindUIDs) ||
    '不提醒';
  // Spreading the text counts code points, where text.length would count UTF-16 units: "a", "中"
  // and a simple emoji make 3 characters, though length says 4, and 1 + 3 + 4 = 8 bytes in UTF-8.
  // Pictures and film exclude each other: a film turns off the picture button, and any medium
  // turns off the film button.
  return (
    <section
      className="zr-publisher-advanced"
      aria-label="发布高级设置"
      onKeyDown={(event) => {
        // Escape is meant for the panel alone here. If it went on to the handlers around it, the
        // same key could also cancel the dialog and the moment being written.
        if (event.key !== 'Escape') return;
        event.stopPropagation();
        onClose();
      }}
    >
      <header>
        <h2>高级设置</h2>
        <IconButton small icon="close" iconSize={18} label="关闭高级设置" onClick={onClose} />
      </header>
      <p>
        {`正文 ${[...text].length}/${MOST_CHARACTERS} 字 · ${utf8ByteLength(text)}/${MOST_TEXT_BYTES} 字节`}
      </p>
      <div className="zr-publisher-kinds">
        <Button
          icon={<Icon name="image" size={16} />}
          disabled={isOff || !!vm.film}
          onClick={choose(pictures)}
        >
          图片
        </Button>
        <Button
          icon={<Icon name="video" size={16} />}
          disabled={isOff || media.length > 0}
          onClick={choose(film)}
        >
          视频
        </Button>
      </div>
      {hasChosenRange(privacyType) && (
        <Choice
          title={privacyType === 'internal' ? '可见联系人' : '不可见联系人'}
          value={summarizeContactNames(privacyUIDs) || '请选择'}
          disabled={busy}
          onClick={() => vm.set({ picker: 'privacy' })}
        />
      )}
      <Choice
        title="提醒谁看"
        value={remindText}
        disabled={busy || privacyType === 'private' || lacksRange}
        onClick={() => vm.set({ picker: 'remind' })}
      />
    </section>
  );
}

interface ChoiceProps {
  title: string;
  value: ReactNode;
  disabled: boolean;
  onClick: () => void;
}

/**
 * The value is repeated as a tooltip, since a row of names may be longer than the space for it.
 * Both uses pass plain text, which String() leaves unchanged; an element would not read well
 * there.
 */
function Choice({ title, value, disabled, onClick }: ChoiceProps) {
  return (
    <button type="button" className="zr-publisher-choice" disabled={disabled} onClick={onClick}>
      <span>
        {title}
        <span title={String(value)}>{value}</span>
      </span>
      <Icon name="right" size={16} />
    </button>
  );
}

/** The first three by name, and how many there are. */
function summarizeContactNames(uids: string[]): string {
  // A map, so that the contacts are walked once and not again for each uid.
  const contacts = new Map(ZRApp.dataSource.contactsList.map((contact) => [contact.uid, contact]));
  // The user's own remark goes before the contact's name. Somebody who isn't among the contacts
  // appears by uid rather than being dropped, so the names agree with the count.
  const names = uids.slice(0, 3).map((uid) => contacts.get(uid)?.remark || contacts.get(uid)?.name || uid);
  // Five uids give "A、B、C 等5人", with the named ones counted in; three give just "A、B、C". No uids
  // give '', which both callers rely on to put their own text in its place.
  return names.join('、') + (uids.length > 3 ? ` 等${uids.length}人` : '');
}
