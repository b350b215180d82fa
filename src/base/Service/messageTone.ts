import { Turns } from '../../im/Turns';
import { assetURL } from '../Utils/assetURL';

let tone: HTMLAudioElement | undefined;

/** Each start takes time from the page, and others may write without end. */
const turns = new Turns(async () => {
  tone ??= new Audio(assetURL('./assets/msg-tip.mp3'));
  tone.currentTime = 0;
  // Browsers refuse any sound until the user has touched the page.
  await tone.play().catch(() => {});
});

/** The short sound of a new message. */
export function playMessageTone(): void {
  turns.run();
}
