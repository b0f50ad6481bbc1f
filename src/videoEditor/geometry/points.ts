import { lerp } from '../model/numbers';

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Rect extends Size {
  left: number;
  top: number;
}

export const toRadians = (degrees: number): number => (degrees * Math.PI) / 180;
export const toDegrees = (radians: number): number => (radians * 180) / Math.PI;

export const addPoints = (a: Point, b: Point): Point => ({ x: a.x + b.x, y: a.y + b.y });
export const subtractPoints = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y });
export const scalePoint = ({ x, y }: Point, factor: number): Point => ({ x: x * factor, y: y * factor });
export const dotProduct = (a: Point, b: Point): number => a.x * b.x + a.y * b.y;
export const distanceBetween = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);

export function lerpPoints(from: Point, to: Point, progress: number): Point {
  return { x: lerp(from.x, to.x, progress), y: lerp(from.y, to.y, progress) };
}

/** About the origin; clockwise on screen, where y grows downwards. */
export function rotatePoint({ x, y }: Point, radians: number): Point {
  const cos = Math.cos(radians);
  const sin = Math.sin(radians);
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}

/** The smallest upright rectangle that holds all the points; null without points. */
export function boundingRect(points: readonly [Point, ...Point[]]): Rect;
export function boundingRect(points: readonly Point[]): Rect | null;
export function boundingRect(points: readonly Point[]): Rect | null {
  if (points.length === 0) return null;
  const xs = points.map(point => point.x);
  const ys = points.map(point => point.y);
  const left = Math.min(...xs);
  const top = Math.min(...ys);
  return { left, top, width: Math.max(...xs) - left, height: Math.max(...ys) - top };
}

export function rectCenter({ left, top, width, height }: Rect): Point {
  return { x: left + width / 2, y: top + height / 2 };
}
