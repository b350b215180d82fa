/** A portrait and its place in the round window, which is 70 units wide. */
export interface AvatarPreset {
  id: string;
  src: string;
  x: number;
  y: number;
  width: number;
  height: number;
  /** Radians. */
  rotation?: number;
  /** Shows the top of a portrait that is higher than its place, instead of its middle. */
  alignTop?: boolean;
}

export const PRESET_BOX = 70;
export const PRESET_GROUND = '#f0f0f0';

/** So small that they are part of the code, not files beside it. */
const portraits = import.meta.glob<string>('./portraits/*.svg', {
  eager: true,
  query: '?inline',
  import: 'default',
});

export const avatarPresets: AvatarPreset[] = [
  { x: 7.5, y: 5.9414, width: 57.68, height: 65.24, rotation: -0.0418727563, alignTop: true },
  { x: 6.1621, y: 6.1611, width: 57.68, height: 74.06 },
  { x: 5.041, y: 6.0205, width: 59.92, height: 76.86 },
  { x: 2.3789, y: 4.8994, width: 65.1, height: 83.58 },
  { x: 7.2807, y: 5.6006, width: 55.44, height: 73.22, alignTop: true },
  { x: 2.3789, y: 4.8994, width: 65.1, height: 83.58 },
  { x: 5, y: 6, width: 60, height: 80 },
  { x: 5, y: 6, width: 60, height: 78 },
].map((place, index) => {
  const id = `corvale-${index + 1}`;
  return { id, src: portraits[`./portraits/${id}.svg`]!, ...place };
});
