// How the renderer reads an element. Whatever draws handles over the picture reads it the same way.
import { sampleAnimatedProperty } from '../animation/sample';
import type { ElementAnimations } from '../model/keyframes';
import { clamp } from '../model/numbers';
import { type ElementParams, readNumberParam } from '../model/params';
import type { MediaTime } from '../model/time';

export interface ElementTransform {
  /** The place of the element's centre, or of a text's anchor, in canvas pixels from the canvas's centre. */
  position: { x: number; y: number };
  /** At 1 a picture just fits into the canvas and a text has its font's size. A negative scale mirrors. */
  scaleX: number;
  scaleY: number;
  /** Degrees, clockwise. */
  rotate: number;
}

type AtTime = { animations: ElementAnimations | undefined; localTime: MediaTime };

const UNTRANSFORMED: ElementTransform = { position: { x: 0, y: 0 }, scaleX: 1, scaleY: 1, rotate: 0 };

function mapTransform(
  base: ElementTransform,
  read: (key: string, fallback: number) => number,
): ElementTransform {
  return {
    position: {
      x: read('transform.positionX', base.position.x),
      y: read('transform.positionY', base.position.y),
    },
    scaleX: read('transform.scaleX', base.scaleX),
    scaleY: read('transform.scaleY', base.scaleY),
    rotate: read('transform.rotate', base.rotate),
  };
}

export function resolveTransform({ params }: { params?: ElementParams }): ElementTransform {
  return mapTransform(UNTRANSFORMED, (key, fallback) => readNumberParam(params, key, fallback));
}

export function resolveAnimatedTransform({
  baseTransform,
  animations,
  localTime,
}: AtTime & { baseTransform: ElementTransform }): ElementTransform {
  return mapTransform(baseTransform, (propertyPath, fallbackValue) =>
    sampleAnimatedProperty({ animations, propertyPath, localTime: Math.max(0, localTime), fallbackValue }),
  );
}

export function resolveOpacity({ params }: { params?: ElementParams }): number {
  return readNumberParam(params, 'opacity', 1);
}

/** Kept within 0 and 1, which a keyframe curve can overshoot. */
export function resolveAnimatedOpacity({
  baseOpacity,
  animations,
  localTime,
}: AtTime & { baseOpacity: number }): number {
  return clamp(
    sampleAnimatedProperty({ animations, propertyPath: 'opacity', localTime, fallbackValue: baseOpacity }),
    0,
    1,
  );
}

export function resolveAnimatedColor({
  baseColor,
  ...at
}: AtTime & { baseColor: string; propertyPath: string }): string {
  return sampleAnimatedProperty({ ...at, fallbackValue: baseColor });
}
