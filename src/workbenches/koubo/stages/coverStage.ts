import { resolveParloApiModelId } from '@/generation/catalogue/groups/imageModelLists';
import { isPollType } from '@/generation/families/collectTask';
import { collectDrawn, type DrawnPicture, pictureOrder, sendPicture } from '@/generation/panels/drawPicture';
import { stripTaskScope, taskScopeOf } from '@/models/contract/taskIds';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import type { OrderKind } from '@/orders/records';
import type { KouboState } from '../records';
import { coverImageModel } from './coverModel';
import { coverStyleOf } from './coverStyles';
import { type KouboRun, runKouboStage } from './runner';

export function buildKouboCoverPrompt({ params, stages }: Pick<KouboState, 'params' | 'stages'>): string {
  return [
    `为一条短视频制作竖版封面图，主题：${stages.script.output?.title ?? ''}。`,
    coverStyleOf(params.cover.styleId).promptFragment,
    '画面上方保留大面积留白区域用于后期叠加标题。',
    '画面中不要出现任何文字、字母或水印。',
  ].join(' ');
}

/** How to ask for the picture goes with the id, since the production holds texts alone. */
export const coverOrder: OrderKind<string, DrawnPicture, string> = {
  ...pictureOrder,
  name: 'koubo.cover',
  async collect(scopedId, access) {
    const pollType = taskScopeOf(scopedId);
    if (!isPollType(pollType))
      throw new TaskFailedError(`无法识别的任务标识（${scopedId}），请重新生成这一步`);
    const model = resolveParloApiModelId(coverImageModel(undefined));
    return collectDrawn({ taskId: stripTaskScope(scopedId), pollType, model }, access);
  },
};

/** Draws the cover from the script's title. */
export function runKouboCoverStage(run: KouboRun): Promise<void> {
  const { state, place } = run;
  const model = () => resolveParloApiModelId(coverImageModel(state.params.cover.modelId));
  return runKouboStage(
    'cover',
    run,
    async task => ({
      image: await task.order(coverOrder, payment =>
        sendPicture(
          { ...payment, accepted: ({ pollType, taskId }) => payment.accepted(`${pollType}:${taskId}`) },
          {
            model: model(),
            prompt: buildKouboCoverPrompt(state),
            aspectRatio: '3:4',
            resultId: `${place.id}-cover`,
          },
        ),
      ),
    }),
    { modelId: model },
  );
}
