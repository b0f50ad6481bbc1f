import type { TimelineElement } from './elements';

/** Captions are texts like any other. They are known by the names that they are given. */
export const captionName = (index: number) => `Caption ${index + 1}`;

export const isCaption = ({ type, name }: TimelineElement) => type === 'text' && /^Caption \d+$/.test(name);
