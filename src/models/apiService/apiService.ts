import { klingVoices } from './klingVoices';
import { mediaCalls } from './mediaCalls';
import { textCalls } from './textCalls';

/** The one entry of every call that the user interface makes to a model. */
export const apiService = { ...mediaCalls, ...textCalls, ...klingVoices };
