/*
 * Turns an application's upload task, which reports by status and callback, into one promise that
 * gives false on failure instead of rejecting.
 */
import { type IMProvider, type MessageTask, TaskStatus } from './api';
import type { Message } from './Message';
import { MediaMessageContent } from './MessageContent';
import { warn } from './warn';

export function needsUpload({ content }: Message): boolean {
  return content instanceof MediaMessageContent && !content.remoteUrl;
}

/** Runs the application's upload task, which `started` gets. True when the file has reached the service. */
export function upload(
  message: Message,
  provider: IMProvider,
  started: (task: MessageTask) => void,
): Promise<boolean> {
  return new Promise((resolve) => {
    const fail = (error: unknown) => {
      warn('The file of a message could not be uploaded', error);
      resolve(false);
    };
    try {
      const task = provider.messageUploadTaskCallback?.(message);
      if (!task) return fail('there is no upload task');
      started(task);
      task.onUpdate = () => settle(task, resolve);
      // `start` may return a promise or nothing; a rejection ends in `fail`, a direct throw in the
      // catch below.
      Promise.resolve(task.start() as unknown).catch(fail);
      // Covers a task that was finished before `onUpdate` could tell. Settling twice does no harm,
      // as the first result stands.
      settle(task, resolve);
    } catch (error) {
      fail(error);
    }
  });
}

/**
 * Any other status leaves the promise open until the next update.
 */
function settle({ status }: MessageTask, resolve: (done: boolean) => void): void {
  if (status === TaskStatus.success) resolve(true);
  else if (status === TaskStatus.fail || status === TaskStatus.cancel) resolve(false);
}
