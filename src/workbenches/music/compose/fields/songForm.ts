import type { ComposerDraft, FieldHistories } from '../draft/composerDraft';
import type { FieldErrors } from '../draft/requests';
import type { SongDraft } from '../draft/songDraft';

/** The props of the fields of both forms. */
export interface SongForm {
  draft: SongDraft;
  patch(change: Partial<SongDraft>): void;
  errors: FieldErrors;
  histories: FieldHistories;
  writing: ComposerDraft['writing'];
}
