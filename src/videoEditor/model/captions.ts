import type { TimelineElement } from './elements';

/** Captions are texts like any other. They are known by the names that they are given. */
export const captionName = (index: number) => `Caption ${index + 1}`;

export const isCaption = ({ type, name }: TimelineElement) => type === 'text' && /^Caption \d+$/.test(name);

/** Whether a caption repeats words that are heard, and goes with them. One written by hand stays without them. */
export const isSpokenCaption = (element: TimelineElement) =>
  isCaption(element) && !(element.type === 'text' && element.isHandwritten);
export const isHandwrittenCaption = (element: TimelineElement) =>
  isCaption(element) && !isSpokenCaption(element);

/** A file's captions may be written for the pictures. */
export const isFromFile = (element: TimelineElement) =>
  element.type === 'text' && element.isFromFile === true;

/** Whether an element of a deleted shot belongs to the one that takes its place. Words that are heard don't. */
export const passesOn = (element: TimelineElement) =>
  !isSpokenCaption(element) || isFromFile(element) || element.hold?.words !== undefined;
