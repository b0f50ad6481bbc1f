import { FrameTitle } from '@/workbenches/frame/FrameTitle';
import { untitledComic } from '../project/comicProject';
import { useComic, useComicWorkbench } from './comicState';
import { renameComic } from './projectEdits';

export function ComicTitle() {
  const { nodeId } = useComicWorkbench();
  const title = useComic(({ meta }) => meta.title);
  return (
    <FrameTitle
      shown={title || untitledComic}
      value={title}
      tooltip="修改标题"
      fieldLabel="漫画标题"
      onRename={typed => renameComic(nodeId, typed)}
    />
  );
}
