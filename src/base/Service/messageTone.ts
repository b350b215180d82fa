import { assetURL } from '../Utils/assetURL';

let tone: HTMLAudioElement | undefined;
/** Each start takes time from the page, and others may write without end. */
let isStarting = false;

/** The short sound of a new message. One that hasn't begun to sound yet stands for those that come meanwhile, too. */
export function playMessageTone(): void {
  if (isStarting) return;
  tone ??= new Audio(assetURL('./assets/msg-tip.mp3'));
  tone.currentTime = 0;
  const started = () => {
    isStarting = false;
  };
  isStarting = true;
  // Browsers refuse any sound until the user has touched the page.
  tone.play().then(started, started);
}
