import { resolveParloApiModelId } from '@/generation/catalogue/groups/imageModelLists';
import { isPollType } from '@/generation/families/collectTask';
import { collectPicture, drawPicture } from '@/generation/panels/drawPicture';
import { stripTaskScope, taskScopeOf } from '@/models/contract/taskIds';
import { storeTask } from '@/models/tasks/storedTask';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import type { KouboState } from '../records';
import { coverImageModel } from './coverModel';
import { coverStyleOf } from './coverStyles';
import { type KouboRun, runKouboStage } from './runner';
import { kouboGateway } from './services';

export function buildKouboCoverPrompt({ params, stages }: Pick<KouboState, 'params' | 'stages'>): string {
  return [
    `为一条短视频制作竖版封面图，主题：${stages.script.output?.title ?? ''}。`,
    coverStyleOf(params.cover.styleId).promptFragment,
    '画面上方保留大面积留白区域用于后期叠加标题。',
    '画面中不要出现任何文字、字母或水印。',
  ].join(' ');
}

/** Draws the cover from the script's title. */
export function runKouboCoverStage(run: KouboRun): Promise<void> {
  const { state, ownerId } = run;
  const modelId = () => resolveParloApiModelId(coverImageModel(state.params.cover.modelId));
  return runKouboStage(
    'cover',
    run,
    async task => {
      kouboGateway();
      const resultId = `${ownerId}-cover`;
      const draw = () =>
        drawPicture({
          model: modelId(),
          prompt: buildKouboCoverPrompt(state),
          aspectRatio: '3:4',
          resultId,
          // How to ask for it goes with the id.
          onTask: ({ pollType, taskId }) => void task.remember(`${pollType}:${taskId}`),
        });
      const collect = async (scopedId: string) => {
        const pollType = taskScopeOf(scopedId);
        if (!isPollType(pollType))
          throw new TaskFailedError(`无法识别的任务标识（${scopedId}），请重新生成这一步`);
        const ordered = { ...storeTask(stripTaskScope(scopedId)), pollType, model: modelId() };
        return collectPicture(ordered, { resultId });
      };
      return { image: await task.collect(task.ordered ? collect(task.ordered) : draw()) };
    },
    { modelId },
  );
}
