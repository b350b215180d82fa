/*
 * Makes file messages known to the app in `init`: how their content is created, which cell draws
 * them and which composer tool sends them. Content and cell are registered under the same constant
 * that `FileContent` gives as its `contentType`, and the three must agree.
 */
import { Icon } from '../base/Components/Look/Icon';
import { CHAT_TOOLBAR_SORT, MessageContentTypeConst } from '../base/Service/Const';
import type { FeatureModule } from '../base/Service/Module';
import { ZRApp } from '../base/Service/ZRApp';
import { im } from '../im';
import { FileCell } from './FileCell';
import { FileContent } from './FileContent';
import { FileSendToolbar } from './FileSendToolbar';

/** File messages. */
export class FileModule implements FeatureModule {
  id(): string {
    return 'FileModule';
  }

  init(): void {
    console.log('【FileModule】初始化');
    // A factory, so that each call gets a content of its own.
    im.registerMessageContent(MessageContentTypeConst.file, () => new FileContent());
    ZRApp.messageManager.registerCell(MessageContentTypeConst.file, () => FileCell);
    ZRApp.endpoints.registerChatToolbar(
      'chattoolbar.file',
      (context) => <FileSendToolbar icon={<Icon name="file" size={24} />} conversationContext={context} />,
      CHAT_TOOLBAR_SORT.file,
    );
  }
}
