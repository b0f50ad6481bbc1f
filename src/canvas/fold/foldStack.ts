import {
  cancelGroup,
  dissolveDeckInGroup,
  dragDeckOutOfGroup,
  focusGridDeck,
  toggleGrid,
} from './grid/multiStackActions';
import { deleteMember, dissolve, extractCopy, moveOut } from './stacks/cardActions';
import { foldBy, foldDownstreamOf } from './stacks/folding';
import { preview } from './stacks/preview';
import { toggleStrip } from './strip/stripState';
import { cancelUnfoldPreview, commitUnfoldAt, unfold } from './unfolding/unfold';

/** All that a hand can do with decks. What changes the document is one undo step, and refused while it is read-only. */
export const foldStack = {
  foldBy,
  foldDownstreamOf,
  unfold,
  commitUnfoldAt,
  cancelUnfoldPreview,
  dissolve,
  moveOut,
  deleteMember,
  extractCopy,
  preview,
  toggleStrip,
  toggleGrid,
  focusGridDeck,
  cancelGroup,
  dragDeckOutOfGroup,
  dissolveDeckInGroup,
};

export type FoldStackApi = typeof foldStack;
