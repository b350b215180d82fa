import { IconClick } from '../Components/Form/IconClick';
import { Icon, type IconName } from '../Components/Look/Icon';
import { EmojiToolbar } from '../Components/Toolbars/EmojiToolbar';
import { ImageToolbar } from '../Components/Toolbars/ImageToolbar';
import { ScreenshotToolbar } from '../Components/Toolbars/ScreenshotToolbar';
import { VoiceToolbar } from '../Components/Toolbars/VoiceToolbar';
import { CHAT_TOOLBAR_SORT } from '../Service/Const';
import { shellIPC } from '../Service/shellBridge';
import { ZRApp } from '../Service/ZRApp';

const drawing = (name: IconName) => <Icon name={name} size={24} />;

/** The composer's own tools. Each id has its slot in the strip above the text. */
export function registerChatToolbars(): void {
  const register = ZRApp.endpoints.registerChatToolbar.bind(ZRApp.endpoints);

  register(
    'chattoolbar.emoji',
    (context) => <EmojiToolbar conversationContext={context} icon={drawing('emoji')} />,
    CHAT_TOOLBAR_SORT.emoji,
  );
  register(
    'chattoolbar.voice',
    (context) => <VoiceToolbar conversationContext={context} icon={drawing('mic')} />,
    CHAT_TOOLBAR_SORT.voice,
  );
  register(
    'chattoolbar.image',
    (context) => <ImageToolbar conversationContext={context} icon={drawing('image')} />,
    CHAT_TOOLBAR_SORT.image,
  );
  register(
    'chattoolbar.screenshot',
    (context) => {
      const shell = shellIPC();
      // The shell has a capture tool of its own.
      if (shell) {
        const capture = () => shell.send('screenshots-start', {});
        return <IconClick icon={drawing('crop')} title="截屏" onClick={capture} />;
      }
      return <ScreenshotToolbar conversationContext={context} icon={drawing('crop')} />;
    },
    CHAT_TOOLBAR_SORT.screenshot,
  );
  shellIPC()?.on('screenshots-ok', (_event, { data }) => pastePicture(data));
}

/** A picture that the shell has captured comes to the open chat as if the user had pasted it. */
function pastePicture(data: BlobPart): void {
  const clipboardData = new DataTransfer();
  clipboardData.items.add(new File([data], `screenshot-${Date.now()}.png`, { type: 'image/png' }));
  window.dispatchEvent(new ClipboardEvent('paste', { clipboardData }));
}
