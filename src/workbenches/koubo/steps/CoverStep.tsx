import { Select } from '@/kit/overlays/Select';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { coverImageModel, listCoverImageModels } from '../stages/coverModel';
import { coverStyles } from '../stages/coverStyles';
import { patchParams, useKoubo, useKouboNode } from '../workbench/kouboState';
import styles from './steps.module.css';
import { KouboErrorBanner, KouboStepHeader, Section, StageRun, StaleNotice } from './widgets';

/** The picture under which the film is published. */
export function KouboCoverStep() {
  const nodeId = useKouboNode();
  const { styleId, modelId } = useKoubo(({ params }) => params.cover);
  const image = useDisplayMediaUrl(useKoubo(({ stages }) => stages.cover.output?.image));
  return (
    <>
      <KouboStepHeader stage="cover" title="封面" sub="发布视频时使用的封面图" />
      <KouboErrorBanner stage="cover" />
      <StaleNotice
        stage="cover"
        what="文案标题已修改，当前封面与之不一致。"
        kept="图片仍保留，重新生成后才会覆盖。"
      />
      <Section title="生成设置">
        <div className={styles.row}>
          <span>风格</span>
          <Select
            aria-label="封面风格"
            value={coverStyles.some(({ id }) => id === styleId) ? styleId : ''}
            options={[
              { value: '', label: '默认' },
              ...coverStyles.map(({ id, name }) => ({ value: id as string, label: name })),
            ]}
            onChange={value => patchParams(nodeId, 'cover', { styleId: value })}
          />
          <span>模型</span>
          <Select
            aria-label="封面模型"
            value={coverImageModel(modelId)}
            options={listCoverImageModels().map(({ modelId: id, displayName }) => ({
              value: id,
              label: displayName || id,
            }))}
            onChange={value => patchParams(nodeId, 'cover', { modelId: value })}
          />
        </div>
        <StageRun
          stage="cover"
          label="生成封面"
          againLabel="重新生成"
          runningLabel="生成封面中…"
          price={{ modelId: coverImageModel(modelId), taskType: 'TXT2IMG' }}
        />
      </Section>
      {image && (
        <Section title="当前封面">
          <img src={image} alt="当前封面" className={styles.cover} />
        </Section>
      )}
    </>
  );
}
