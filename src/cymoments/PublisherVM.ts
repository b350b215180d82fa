import { dialog } from '../base/Components/Look/dialog';
import { toast } from '../base/Components/Look/toast';
import { ProviderListener } from '../base/Service/Provider';
import { ZRApp } from '../base/Service/ZRApp';
import { failureMessage } from '../base/Utils/Failure';
import { heardSoon } from '../base/Utils/heardSoon';
import { uploadMomentMedia } from './api/MomentMediaUploader';
import { MomentsApiError, toMomentsApiError, unlessGone } from './api/MomentsApiError';
import { sharedMomentsRepository } from './api/MomentsRepository';
import { captureVideoCover, type VideoCover } from './media/captureVideoCover';
import { readImageSize } from './media/readImageSize';
import {
  isAcceptedPicture,
  isAcceptedVideo,
  LARGEST_PICTURE,
  LARGEST_PICTURES,
  LARGEST_VIDEO,
} from './model/mediaRules';
import { filterRemindUIDsByPrivacy, hasChosenRange, type MomentPrivacyType } from './model/privacy';
import { checkMomentText, type MomentPublishInput } from './model/publishRules';
import { MOST_IMAGES, type MomentRecord } from './model/records';

/** A picture or film that was picked for the moment. */
export interface PickedMedia {
  file: File;
  /** Local address, for the preview. */
  objectURL: string;
  width: number;
  height: number;
  /** Films have one. */
  cover?: VideoCover;
}

type Stage = 'idle' | 'uploading' | 'publishing';

/** A moment that is being written: its words and media, who may see it, and its way to the service. */
export class PublisherVM extends ProviderListener {
  text = '';
  /** Pictures, or one film. */
  media: PickedMedia[] = [];
  privacyType: MomentPrivacyType = 'public';
  privacyUIDs: string[] = [];
  remindUIDs: string[] = [];
  /** Whose picker is open. */
  picker?: 'privacy' | 'remind';
  advancedOpen = false;
  /** Picked files are being looked at. */
  readsMedia = false;
  stage: Stage = 'idle';
  /** Of the uploads, in percent. */
  progress = 0;
  /** Why the moment could not be published. */
  error = '';

  /** Paths of files that the service has already: a second try sends only what is missing. */
  private readonly uploaded = new Map<File, string>();
  /** Numbers of the user's latest moments before the first try. */
  private before?: Set<string>;
  /** The last try, while nobody knows whether it has arrived. */
  private tried?: MomentPublishInput;
  private uploads = new AbortController();
  /** Whether to give up, while the user is asked. */
  private question?: Promise<boolean>;

  constructor(
    private readonly onCancel: () => void,
    private readonly onPublished: () => void,
  ) {
    super();
  }

  get busy(): boolean {
    return this.stage !== 'idle';
  }

  /** Something would be lost with it. */
  get isWritten(): boolean {
    return this.text.trim() !== '' || this.media.length > 0;
  }

  get film(): PickedMedia | undefined {
    return this.media.find(({ cover }) => cover);
  }

  override didUnMount(): void {
    this.uploads.abort();
    for (const item of this.media) release(item);
    this.media = [];
  }

  set(changes: Partial<Pick<this, 'text' | 'picker' | 'advancedOpen'>>): void {
    Object.assign(this, changes);
    this.notifyListener();
  }

  async addPictures(files: File[]): Promise<void> {
    const all = [...this.media.map(({ file }) => file), ...files];
    const problem =
      (this.film && '图片和视频不能同时发布') ||
      (all.length > MOST_IMAGES && `最多选择 ${MOST_IMAGES} 张图片`) ||
      (!files.every(isAcceptedPicture) && '图片仅支持 JPG、PNG 格式') ||
      (files.some(({ size }) => size > LARGEST_PICTURE) && '单张图片不能超过 10 MiB') ||
      (all.reduce((sum, { size }) => sum + size, 0) > LARGEST_PICTURES && '图片总大小不能超过 50 MiB');
    await this.add(files, problem, readImageSize, () => '选中的图片无法读取');
  }

  async addFilm(file?: File): Promise<void> {
    if (!file) return;
    const problem =
      (this.media.length > 0 && '一条动态只能发布图片或一个视频') ||
      (!isAcceptedVideo(file) && '为保证 Windows 和 macOS 均可播放，当前仅支持 MP4 视频') ||
      (file.size > LARGEST_VIDEO && '视频不能超过 200 MiB');
    const read = async (objectURL: string) => {
      const cover = await captureVideoCover(file, objectURL);
      return { width: cover.width, height: cover.height, cover };
    };
    await this.add([file], problem, read, (failure) => failureMessage(failure, '无法读取视频'));
  }

  remove(item: PickedMedia): void {
    if (this.readsMedia || this.busy) return;
    release(item);
    this.media = this.media.filter((one) => one !== item);
    this.notifyListener();
  }

  setPrivacy(type: MomentPrivacyType): void {
    this.privacyType = type;
    // Those who were to see it aren't those who must not.
    this.privacyUIDs = [];
    if (hasChosenRange(type)) {
      this.advancedOpen = true;
      this.picker = 'privacy';
    }
    this.keepRemindersInRange(this.remindUIDs);
  }

  choose(uids: string[]): void {
    if (this.picker === 'privacy') {
      this.privacyUIDs = uids;
      this.keepRemindersInRange(this.remindUIDs);
    } else if (this.keepRemindersInRange(uids)) {
      toast.warning('已移除当前不可见范围内的提醒联系人');
    }
    this.set({ picker: undefined });
  }

  async publish(): Promise<void> {
    if (this.busy) return;
    const problem = this.problem();
    if (problem) {
      toast.warning(problem);
      return;
    }
    this.uploads = new AbortController();
    const { signal } = this.uploads;
    this.error = '';
    this.setStage(this.media.length ? 'uploading' : 'publishing', this.media.length ? 0 : 100);
    try {
      const paths = await this.upload(signal);
      // The user may still be asked whether to give up.
      if ((await this.question) || signal.aborted) return;
      this.setStage('publishing', 100);
      const { film, text, privacyType, privacyUIDs, remindUIDs } = this;
      const media = film ? { videoCoverPath: paths[0], videoPath: paths[1] } : { imagePaths: paths };
      await this.send({ text, privacyType, privacyUIDs, remindUIDs, ...media });
      toast.success('朋友圈发布成功');
      this.onPublished();
    } catch (failure) {
      if (signal.aborted) return;
      this.error = toMomentsApiError(failure).message;
      toast.error(this.error);
      this.setStage('idle', 0);
    }
  }

  /** The cancel button and Escape. */
  async cancel(): Promise<void> {
    if (this.stage === 'publishing') {
      toast.info('动态正在提交，请稍候');
      return;
    }
    if (this.question) return;
    this.question = this.givesUp();
    const givesUp = await this.question;
    this.question = undefined;
    if (!givesUp) return;
    // At once: while the dialog still fades out, the last file might arrive and take the moment along.
    this.uploads.abort();
    this.onCancel();
  }

  private async givesUp(): Promise<boolean> {
    let isTakenBack = true;
    const takeBack = async () => {
      isTakenBack = await this.takeBack();
    };
    const uploading = this.stage === 'uploading';
    if (!this.isWritten) await takeBack();
    else {
      const agreed = await dialog.confirm({
        title: uploading ? '取消发布' : '放弃编辑',
        content: uploading ? '媒体仍在上传，确认取消并关闭吗？' : '当前内容尚未发布，确认放弃吗？',
        okText: '确认',
        cancelText: uploading ? '继续上传' : '取消',
        danger: true,
        onOk: takeBack,
      });
      if (!agreed) return false;
    }
    if (isTakenBack) return true;
    const content = '上次的动态可能已经发布，暂时无法确认，仍要关闭吗？';
    return dialog.confirm({ content, okText: '确认', danger: true });
  }

  /** Resolves with whether it is certain that nothing of this moment is published. */
  private async takeBack(): Promise<boolean> {
    try {
      await this.settleLastTry();
      return true;
    } catch {
      return false;
    }
  }

  private problem(): string | undefined {
    const text = this.text.trim();
    if (this.readsMedia) return '正在处理已选择的媒体，请稍候';
    if (!text && !this.media.length) return '请输入文字或选择图片、视频';
    try {
      checkMomentText(text);
    } catch (failure) {
      this.error = failureMessage(failure);
      this.notifyListener();
      return this.error;
    }
    if (hasChosenRange(this.privacyType) && !this.privacyUIDs.length) return '请选择可见范围对应的联系人';
    return undefined;
  }

  /** One file after the other. A film's cover goes first. */
  private async upload(signal: AbortSignal): Promise<string[]> {
    const files = this.media.flatMap(({ file, width, height, cover }) => [
      ...(cover ? [{ file: cover.file, width: cover.coverWidth, height: cover.coverHeight }] : []),
      { file, width, height },
    ]);
    const paths: string[] = [];
    for (const [index, { file, ...size }] of files.entries()) {
      const show = (part: number) => {
        if (!signal.aborted) this.setStage('uploading', Math.round(((index + part) / files.length) * 100));
      };
      const onProgress = (percent: number) => show(percent / 100);
      const path = this.uploaded.get(file) ?? (await uploadMomentMedia(file, size, { signal, onProgress }));
      this.uploaded.set(file, path);
      paths.push(path);
      show(1);
    }
    return paths;
  }

  /** A try whose answer got lost may have arrived all the same, and nobody says the same thing twice. */
  private async send(moment: MomentPublishInput): Promise<void> {
    const repository = sharedMomentsRepository;
    try {
      if (await this.settleLastTry(moment)) return;
    } catch {
      throw new MomentsApiError('暂时无法确认上次是否已发布，请稍后重试', 'MOMENTS_OUTCOME_UNKNOWN');
    }
    this.before ??= new Set((await latestOwn()).map(({ momentNo }) => momentNo));
    try {
      await repository.publish(moment);
    } catch (failure) {
      const { status } = toMomentsApiError(failure);
      if (status >= 400 && status < 500) throw failure;
      this.tried = moment;
      // The dialog stays locked meanwhile, and on a dead line nobody answers this, either.
      if (!(await heardSoon(this.findTried()).catch(() => undefined))) throw failure;
    }
  }

  /**
   * Looks whether the last try has arrived. If it was `wanted`, that is the moment, and this resolves with true. If
   * not, it is deleted: it may be seen by others than it should be now, or say what has been corrected since.
   */
  private async settleLastTry(wanted?: MomentPublishInput): Promise<boolean> {
    const arrived = await this.findTried();
    if (arrived && wanted && isSame(arrived, wanted) && hasSameRange(arrived, wanted)) return true;
    if (arrived) await unlessGone(sharedMomentsRepository.deleteMoment(arrived.momentNo));
    this.tried = undefined;
    return false;
  }

  private async findTried(): Promise<MomentRecord | undefined> {
    const { tried, before } = this;
    if (!tried) return undefined;
    return (await latestOwn()).find((one) => !before?.has(one.momentNo) && isSame(one, tried));
  }

  private setStage(stage: Stage, progress: number): void {
    this.stage = stage;
    this.progress = progress;
    this.notifyListener();
  }

  /** Tells whether anybody was left out. */
  private keepRemindersInRange(uids: string[]): boolean {
    this.remindUIDs = filterRemindUIDsByPrivacy(this.privacyType, this.privacyUIDs, uids);
    this.notifyListener();
    return this.remindUIDs.length < uids.length;
  }

  private async add(
    files: File[],
    problem: string | false | undefined,
    read: (objectURL: string) => Promise<Omit<PickedMedia, 'file' | 'objectURL'>>,
    failed: (failure: unknown) => string,
  ): Promise<void> {
    if (!files.length || this.busy) return;
    if (problem || this.readsMedia) {
      toast.warning(this.readsMedia ? '正在处理已选择的媒体，请稍候' : problem || '');
      return;
    }
    this.readsMedia = true;
    this.notifyListener();
    const { signal } = this.uploads;
    const added = files.map((file) => ({ file, objectURL: URL.createObjectURL(file), width: 0, height: 0 }));
    try {
      for (const item of added) Object.assign(item, await read(item.objectURL));
      if (signal.aborted) added.forEach(release);
      else this.media = [...this.media, ...added];
      this.error = '';
    } catch (failure) {
      added.forEach(release);
      if (!signal.aborted) toast.error(failed(failure));
    }
    this.readsMedia = false;
    this.notifyListener();
  }
}

/** The user's latest moments. */
async function latestOwn(): Promise<MomentRecord[]> {
  const { items } = await sharedMomentsRepository.list({ pageIndex: 1, uid: ZRApp.loginInfo.activeUID });
  return items;
}

function isSame(moment: MomentRecord, { text = '', imagePaths = [], videoPath = '' }: MomentPublishInput) {
  const isSaid = moment.text === text.trim() && moment.videoPath === videoPath;
  return isSaid && moment.imagePaths.join() === imagePaths.join();
}

function hasSameRange(moment: MomentRecord, wanted: MomentPublishInput): boolean {
  const isSameList = (some: string[], others: string[] = []) =>
    [...some].sort().join() === [...others].sort().join();
  return (
    moment.privacyType === wanted.privacyType &&
    isSameList(moment.privacyUIDs, wanted.privacyUIDs) &&
    isSameList(moment.remindUIDs, wanted.remindUIDs)
  );
}

function release({ objectURL, cover }: PickedMedia): void {
  URL.revokeObjectURL(objectURL);
  if (cover) URL.revokeObjectURL(cover.objectURL);
}
