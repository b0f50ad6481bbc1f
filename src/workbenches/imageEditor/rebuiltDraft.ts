import type { CanvasNodeData } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { drafts } from '@/kit/drafts';
import { currentProject } from '@/projects/open/openProject';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { draftOfPicture, isSameOnNode } from '../pictureRuns/onPicture';
import { storePicture } from '../pictureRuns/pictures';
import type { BaseSource } from './records';
import { readBaseSource } from './scene/output';

const log = createLog('ImageEditor');

/** A picture that was cropped or turned, with the drawing on it. */
interface Rebuilt {
  base: BaseSource;
  drawing: string | null;
}

interface Stored {
  source: string;
  picture: string;
  drawing: string | null;
}

export type RebuiltDraft = ReturnType<typeof openRebuiltDraft>;

/**
 * Stores a cropped or turned picture until it is put on the canvas, so that a reload doesn't lose it: no node has it
 * before.
 */
export function openRebuiltDraft(nodeId: string, data: CanvasNodeData, source: string) {
  const place = `imageEditor/${currentProject()?.id}/${nodeId}${draftOfPicture(data, source)}`;
  let latest: Rebuilt | undefined;
  let stored: { base: BaseSource; address: Promise<unknown> } | undefined;
  return {
    async read(): Promise<Rebuilt | undefined> {
      const { picture, drawing = null, ...draft } = drafts.read<Partial<Stored>>(place, {});
      if (!picture || !isSameOnNode(data, draft.source, source)) return undefined;
      try {
        return { base: await readBaseSource(await readAddressBlob(picture, 'image/png')), drawing };
      } catch (error) {
        return void log.warn('an interrupted edit could not be read', error);
      }
    },
    async keep(now: Rebuilt): Promise<void> {
      latest = now;
      const { base, drawing } = now;
      if (stored?.base !== base) {
        const address = storePicture(base.blob).catch(error => log.warn('an edit could not be kept', error));
        stored = { base, address };
      }
      const picture = await stored.address;
      if (picture && latest === now) drafts.write(place, { source, picture, drawing });
    },
    remove(): void {
      latest = undefined;
      drafts.remove(place);
    },
  };
}
