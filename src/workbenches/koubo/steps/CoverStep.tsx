import { Select } from '@/kit/overlays/Select';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { restoreCover } from '../model/history';
import { coverImageModel, listCoverImageModels } from '../stages/coverModel';
import { coverStyles } from '../stages/coverStyles';
import { patchParams, useKoubo, useKouboNode } from '../workbench/kouboState';
import { UnsavedScript, useScriptDraft } from './ScriptStep';
import styles from './steps.module.css';
import { Versions } from './Versions';
import { KouboErrorBanner, KouboStepHeader, Section, StageRun, StaleNotice } from './widgets';

const Cover = ({ image, label }: { image: string; label: string }) => (
  <img src={useDisplayMediaUrl(image)} alt={label} className={styles.cover} />
);

/** The picture under which the film is published. */
export function KouboCoverStep() {
  const nodeId = useKouboNode();
  const { styleId, modelId } = useKoubo(({ params }) => params.cover);
  const { status, output } = useKoubo(({ stages }) => stages.cover);
  const script = useKoubo(({ stages }) => stages.script.output);
  const [draft] = useScriptDraft(nodeId, script);
  const earlier = useKoubo(({ coverHistory }) => coverHistory)?.filter(
    ({ image }) => image !== output?.image,
  );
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
        <UnsavedScript draft={draft} />
        <StageRun
          stage="cover"
          runningLabel="生成封面中…"
          price={{ modelId: coverImageModel(modelId), taskType: 'TXT2IMG' }}
        />
      </Section>
      {output && (
        <Section title="当前封面">
          <Cover image={output.image} label="当前封面" />
        </Section>
      )}
      <Versions versions={earlier} canRestore={status !== 'running'} restore={restoreCover}>
        {({ image }) => <Cover image={image} label="之前的封面" />}
      </Versions>
    </>
  );
}
