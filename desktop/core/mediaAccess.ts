import type { MediaType, Ports } from './ports.ts';

const mediaTypes: string[] = ['camera', 'microphone', 'screen'] satisfies MediaType[];

/** The system's answer on camera, microphone or screen. Only macOS lets a program ask its user for access. */
export async function getMediaAccessStatus(
  { platform, mediaAccess }: Pick<Ports, 'platform' | 'mediaAccess'>,
  type: string,
): Promise<string> {
  if ((platform !== 'darwin' && platform !== 'win32') || !mediaTypes.includes(type)) return 'unknown';
  const status = mediaAccess.status(type as MediaType);
  if (status === 'granted' || platform !== 'darwin' || (type !== 'camera' && type !== 'microphone')) {
    return status;
  }
  await mediaAccess.ask(type);
  return mediaAccess.status(type);
}
