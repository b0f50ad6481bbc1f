import { toast } from '@/kit/dialogs/toast';
import { currentProject } from '@/projects/open/openProject';
import type { MktUseSummary } from '../plaza/detail/slots';
import type { PlazaTarget } from '../plaza/plazaTarget';
import { PLAZA_PROMPT, trackPlazaUse } from '../plaza/plazaTelemetry';
import { placeTemplate } from '../recipes/placeTemplate';
import { fetchGatedContent } from '../requests/content';

/** Puts a work where the user wants it. Its content is fetched now, and never stored. Fails with a text for the user. */
export async function fillWork(
  templateId: string,
  { mode, listingKind = 'free' }: Pick<MktUseSummary, 'mode' | 'listingKind'>,
  target: PlazaTarget,
): Promise<void> {
  const { chain, author } = await fetchGatedContent(templateId);
  await placeTemplate(chain, author, templateId, target);
  const kind = mode === 'prompt' ? 'prompt' : 'template';
  trackPlazaUse({ featureKey: PLAZA_PROMPT, kind, origin: listingKind });
}

const filling = new Set<string>();

/** Fills a prompt into the open project without asking. Answers false when the user must choose a place first. */
export async function quickFill(
  templateId: string,
  { mode }: MktUseSummary,
): Promise<'filled' | 'failed' | 'busy' | false> {
  if (mode !== 'prompt' || !currentProject()) return false;
  if (filling.has(templateId)) return 'busy';
  filling.add(templateId);
  try {
    await fillWork(templateId, { mode }, { kind: 'current' });
    return 'filled';
  } catch (error) {
    toast.failure('填入失败', error);
    return 'failed';
  } finally {
    filling.delete(templateId);
  }
}
