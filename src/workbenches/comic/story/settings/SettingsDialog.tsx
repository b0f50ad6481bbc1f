import { useState, useSyncExternalStore } from 'react';
import { getParloApiKey } from '@/account/apiConfig';
import { CatalogVoiceSelect } from '@/console/model/voices/CatalogVoiceSelect';
import { usableTextModel } from '@/generation/panels/textModelChoice';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { Select } from '@/kit/overlays/Select';
import { Badge } from '@/kit/status/Badge';
import { Banner } from '@/kit/status/Banner';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { listCanvasTextModels } from '@/models/text/catalogue/models';
import { subscribeConfigs } from '@/platform/features/currentConfigs';
import { comicVoiceModels, normalizeVoiceover } from '../../cast/voices/voiceModels';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { changeVoiceover } from '../../editor/projectEdits';
import { chosenImageModel, listComicImageModels } from '../../pages/drawing/imageModel';
import { patchComic } from '../../project/patch';
import type { ComicSettings } from '../../records';
import styles from './settings.module.css';

const changeSettings = (nodeId: string, fields: Partial<ComicSettings>) =>
  patchComic(nodeId, ({ settings }) => ({ settings: { ...settings, ...fields } }));

interface ImageModelsProps {
  pendingId: string | undefined;
  onPending(modelId: string | undefined): void;
  onConfirm(): void;
}

function ImageModels({ pendingId, onPending, onConfirm }: ImageModelsProps) {
  const { nodeId } = useComicWorkbench();
  const [options] = useState(listComicImageModels);
  const currentId = useComic(chosenImageModel);
  const hasDonePages = useComic(({ pages }) => pages.some(({ status }) => status === 'done'));

  function choose(modelId: string) {
    const isChange = modelId !== currentId;
    if (isChange && !hasDonePages) changeSettings(nodeId, { imageModelId: modelId });
    onPending(isChange && hasDonePages ? modelId : undefined);
  }

  if (options.length === 0) return <p className="cx-note">没有可用的生图模型，请稍后重试或联系客服</p>;
  return (
    <>
      <fieldset className={styles.models} aria-label="生图模型">
        {options.map(({ modelId, displayName, groupName, isDefault }) => (
          <button
            key={modelId}
            type="button"
            aria-pressed={modelId === (pendingId ?? currentId)}
            data-pending={modelId === pendingId || undefined}
            onClick={() => choose(modelId)}
          >
            <span>{displayName || modelId}</span>
            <small>{groupName}</small>
            {isDefault && <em>默认</em>}
            {modelId === pendingId && <em>待确认</em>}
          </button>
        ))}
      </fieldset>
      {pendingId && (
        <Banner
          variant="warn"
          action={
            <>
              <Button size="sm" variant="secondary" onClick={() => onPending(undefined)}>
                取消
              </Button>
              <Button size="sm" onClick={onConfirm}>
                确认更换
              </Button>
            </>
          }
        >
          当前已有成图，更换生图模型可能导致前后页画风不一致，确认更换？
        </Banner>
      )}
    </>
  );
}

function TextModel() {
  const { nodeId } = useComicWorkbench();
  const catalogue = useSyncExternalStore(subscribeConfigs, getCurrentTextModelCatalog);
  const wanted = useComic(({ settings }) => settings.textModelId);
  return (
    <div className={styles.field}>
      <span>推理模型</span>
      <Select
        aria-label="文本推理模型"
        value={usableTextModel(catalogue, wanted)}
        options={listCanvasTextModels(catalogue).map(({ id, name }) => ({ value: id, label: name }))}
        onChange={textModelId => changeSettings(nodeId, { textModelId })}
      />
    </div>
  );
}

const voiceModelOptions = comicVoiceModels.map(({ id, name }) => ({ value: id, label: name }));

function Voice() {
  const { nodeId } = useComicWorkbench();
  const chosen = normalizeVoiceover(useComic(({ settings }) => settings.voiceover));
  return (
    <>
      <div className={styles.field}>
        <span>配音模型</span>
        <Select
          aria-label="配音模型"
          value={chosen.modelId}
          options={voiceModelOptions}
          onChange={modelId => changeVoiceover(nodeId, { modelId })}
        />
      </div>
      <div className={styles.field}>
        <span>默认音色</span>
        <CatalogVoiceSelect
          ariaLabel="默认配音音色"
          value={chosen.voiceId}
          onChange={voiceId => changeVoiceover(nodeId, { voiceId })}
        />
      </div>
      <p className="cx-note">角色与旁白可在右栏「角色设定」中单独设置音色，未设置时使用此默认音色。</p>
    </>
  );
}

/** Chooses the models that draw, write and speak this comic. */
export function SettingsDialog({ onClose }: { onClose(): void }) {
  const { nodeId } = useComicWorkbench();
  const [pendingId, setPendingId] = useState<string>();
  const hasKey = Boolean(getParloApiKey());

  function confirmModel() {
    if (pendingId) changeSettings(nodeId, { imageModelId: pendingId });
    setPendingId(undefined);
  }

  return (
    <Modal
      open
      scrimClosable
      width={560}
      title="工作台设置"
      onClose={onClose}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            关闭
          </Button>
          <Button
            onClick={() => {
              confirmModel();
              onClose();
            }}
          >
            确认
          </Button>
        </>
      }
    >
      <div className={styles.settings}>
        <p className="cx-note">按项目记忆</p>
        <section>
          <h3>API 配置</h3>
          <Badge tone="status" status={hasKey ? 'ok' : 'warn'}>
            {hasKey ? '已自动使用Parlo Key' : '未检测到Parlo Key，请先登录'}
          </Badge>
          <p className="cx-note">
            文本推理与图片生成与画布同用Parlo Key（登录后自动开通），无需单独配置；页面比例固定 3:4 竖版漫画。
          </p>
        </section>
        <section>
          <h3>生图模型</h3>
          <ImageModels pendingId={pendingId} onPending={setPendingId} onConfirm={confirmModel} />
        </section>
        <section>
          <h3>文本推理模型</h3>
          <TextModel />
        </section>
        <section>
          <h3>配音模型 / 音色</h3>
          <Voice />
        </section>
      </div>
    </Modal>
  );
}
