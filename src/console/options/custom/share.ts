/*
 * Turns a preset into the payload of a free plaza template, hands it in as a new work or for an
 * existing one, and reads back the user's works. Both ways of handing in go through
 * `preparePayload`, so they differ only in the client call and the verb of the error message.
 * `withPresentWork` then compares a preset's link with the loaded works.
 */
import { readablePromptText } from '@/canvas/model/mentions/parseMentions';
import type { CustomOption } from '@/storage/presets/customOptions';
import type { PresetModule } from '../dock/modules';
import type { PlazaClient, PlazaType, PlazaWork } from '../plaza';

/** The plaza's types of prompts. */
type PlazaSlug = PresetModule | 'library';

/** The shared fields of a preset, or of a prompt of the user's library. */
type SharedPreset = Pick<CustomOption, 'id' | 'name' | 'description' | 'prompt' | 'coverUrl'>;

type PayloadClient = Pick<PlazaClient, 'listPlazaTypes' | 'readAppVersion' | 'uploadCustomPresetCover'>;

const findPlazaTypeId = (types: readonly PlazaType[], slug: string) =>
  types.find(type => type.slug === slug)?.id;

/** A preset as a free prompt template: a recipe of one node that its author wrote. */
function buildPresetSharePayload(
  preset: SharedPreset,
  listing: { type_id: PlazaType['id']; cover_url: string | null; app_version: string },
) {
  const name = preset.name.trim();
  const intro = preset.description.trim();
  const data = { name, prompt: readablePromptText(preset.prompt).trim() };
  // A blank description trims to nothing, and spreading that adds no `intro` key at all. The id
  // `authored` has to be the same in `rootNodeId`, the node and `origins`, since they refer to
  // each other by it.
  return {
    listing_kind: 'free',
    mode: 'prompt',
    category_id: null,
    title: name,
    ...(intro && { intro }),
    content_hash: '',
    chain: {
      version: 1,
      rootNodeId: 'authored',
      mode: 'IMAGE',
      nodes: [{ id: 'authored', type: 'prompt', position: { x: 0, y: 0 }, data }],
      connections: [],
      assets: [],
    },
    origins: [{ node_id: 'authored', kind: 'authored' }],
    model_group_name: '',
    params_summary: null,
    ...listing,
  };
}

async function preparePayload(preset: SharedPreset, slug: PlazaSlug, client: PayloadClient, verb: string) {
  const [types, app_version] = await Promise.all([client.listPlazaTypes(), client.readAppVersion()]);
  const type_id = findPlazaTypeId(types, slug);
  // Checked before the cover is uploaded, so that a missing type leaves no upload behind.
  if (type_id === undefined) {
    throw new Error(`广场尚未配置「${slug}」子类,暂时无法${verb}(请联系管理员在后台补齐子类词表)`);
  }
  const cover_url = preset.coverUrl ? await client.uploadCustomPresetCover(preset) : null;
  return buildPresetSharePayload(preset, { type_id, cover_url, app_version });
}

export async function sharePresetToPlaza(
  preset: SharedPreset,
  slug: PlazaSlug,
  client: PayloadClient & Pick<PlazaClient, 'createPlazaTemplate'>,
): Promise<PlazaWork> {
  return client.createPlazaTemplate(await preparePayload(preset, slug, client, '分享'));
}

export async function resubmitPresetToPlaza(
  preset: SharedPreset,
  slug: PlazaSlug,
  templateId: string,
  client: PayloadClient & Pick<PlazaClient, 'resubmitPlazaTemplate'>,
): Promise<PlazaWork> {
  return client.resubmitPlazaTemplate(templateId, await preparePayload(preset, slug, client, '重新提交'));
}

/**
 * Serves both as the page size asked for and as the limit in `withPresentWork`, which must agree:
 * 99 works are a complete list, while 100 may be just the first page.
 */
const mostWorks = 100;

export async function loadFreeWorkStatuses(
  client: Pick<PlazaClient, 'listMyPlazaWorks'>,
): Promise<PlazaWork[]> {
  return (await client.listMyPlazaWorks({ kind: 'free', status: 'all', page_size: mostWorks })).items;
}

/** A preset whose work was deleted on the plaza counts as unshared again. Only a complete list of works can tell. */
export function withPresentWork<Item extends { sharedTemplateId?: string }>(
  item: Item,
  works: readonly PlazaWork[] | undefined,
): Item {
  // With works w0 to w2, the link `gone` matches none and the preset counts as unshared. An empty
  // list has the same effect, as `every` holds for it; an `undefined` one ends the chain early and
  // keeps the link.
  const isGone =
    item.sharedTemplateId &&
    works &&
    works.length < mostWorks &&
    works.every(({ id }) => id !== item.sharedTemplateId);
  // The copy leaves the stored preset untouched; without a change the same object comes back.
  return isGone ? { ...item, sharedTemplateId: undefined } : item;
}
