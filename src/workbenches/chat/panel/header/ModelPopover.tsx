import { groupBy } from '@/common/groupBy';
import { chatModelFamily } from '@/generation/catalogue/textModels/brands';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { resolveTextProtocol } from '@/models/text/catalogue/models';
import type { TextModelEntry } from '@/platform/features/textModels';
import { useChatModel } from '../../conversation/chatModel';
import { useChatController } from '../../conversation/chatStore';
import { stopGeneration } from '../../conversation/replies/reply';
import { ChatPopover, type PopoverAnchor } from '../ChatPopover';
import styles from '../popover.module.css';

const groupByFamily = (models: readonly TextModelEntry[]) => [
  ...groupBy(models, ({ id, brand }) => chatModelFamily(id, brand)),
];

const canThink = (modelId: string) => resolveTextProtocol(getCurrentTextModelCatalog(), modelId).thinking;

/** The first two characters of a model's name, shown in place of a picture. */
const shortLabel = ({ name }: TextModelEntry) => [...name.trim()].slice(0, 2).join('').toUpperCase();

/** Asks before a change of the model ends the reply that is being written. */
async function mayLeaveReply(): Promise<boolean> {
  const { reply } = useChatController.getState();
  if (!reply) return true;
  const isAgreed = await confirmDialog({
    title: '切换模型？',
    message: '正在生成回答。切换模型会中断它，已生成的部分会保留。',
    confirmLabel: '中断并切换',
  });
  if (isAgreed && useChatController.getState().reply?.key === reply.key) stopGeneration();
  return isAgreed;
}

function Models({ onClose }: Pick<PopoverAnchor, 'onClose'>) {
  const { models, currentModel, selectChatModel } = useChatModel();
  const isReplying = useChatController(({ reply }) => reply !== undefined);
  async function choose(id: string) {
    onClose();
    if (id !== currentModel && (await mayLeaveReply())) selectChatModel(id);
  }
  return (
    <>
      {isReplying && <p className={styles.notice}>生成中 · 切换能力会中断当前流并需确认</p>}
      <div className={styles.list}>
        {models.length === 0 && <p className={styles.none}>暂无可选能力</p>}
        {groupByFamily(models).map(([family, members]) => (
          <section key={family} aria-label={family}>
            <h3>{family}</h3>
            {members.map(model => (
              <div key={model.id} className={styles.row}>
                <button
                  type="button"
                  aria-current={model.id === currentModel}
                  onClick={() => void choose(model.id)}
                >
                  <i>{shortLabel(model)}</i>
                  <span>
                    <b>{model.name}</b>
                    {model.description && <small>{model.description}</small>}
                  </span>
                  <em>{canThink(model.id) && '会思考'}</em>
                </button>
              </div>
            ))}
          </section>
        ))}
      </div>
    </>
  );
}

export const ModelPopover = (anchor: PopoverAnchor) => (
  <ChatPopover {...anchor} label="选择模型" align="end">
    <Models onClose={anchor.onClose} />
  </ChatPopover>
);
