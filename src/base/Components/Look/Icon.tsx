import { createElement, type SVGAttributes } from 'react';
import { drawings } from './icons.generated';

export type IconName = keyof typeof drawings;

interface Drawing {
  box: number;
  /** Attributes of a drawing outside the common line style. */
  root?: SVGAttributes<SVGSVGElement>;
  /** Main shape, filled lightly while selected. */
  tint?: string;
  shapes: [string, SVGAttributes<SVGElement>][];
}

export interface IconProps {
  name: IconName;
  /** Side in px: 20 in the sidebar, 22 in the chat header, 24 in the composer, 16 to 18 in buttons. */
  size?: number;
  selected?: boolean;
  className?: string;
}

/** A drawing in the colour of the text around it. It is silent: the control that holds it carries the label. */
export function Icon({ name, size = 20, selected = false, className }: IconProps) {
  const { box, root, tint, shapes } = drawings[name] as unknown as Drawing;
  const line: SVGAttributes<SVGSVGElement> = root ?? {
    fill: 'none',
    stroke: 'currentColor',
    strokeWidth: size >= 24 ? 1.5 : 1.6,
    strokeLinecap: 'round',
    strokeLinejoin: 'round',
  };
  return (
    <svg
      aria-hidden="true"
      className={className ? `zr-icon ${className}` : 'zr-icon'}
      width={size}
      height={size}
      viewBox={`0 0 ${box} ${box}`}
      {...line}
    >
      {selected && tint && <path d={tint} fill="currentColor" fillOpacity=".2" stroke="none" />}
      {shapes.map(([tag, attributes]) =>
        createElement(tag, { key: attributes.d ?? JSON.stringify(attributes), ...attributes }),
      )}
    </svg>
  );
}
