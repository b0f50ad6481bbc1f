/*
 * Turns flat fields into telemetry events by one table, which names for each event the fields it
 * must carry, those it may, and its attributes. `buildEvent` refuses an unknown name or a missing
 * required field, silently leaves out whatever the table doesn't name, and masks attribute texts.
 * `toSentForm` puts a stored event through the same steps again before it is sent, but keeps its
 * uid and time.
 */
import { maskSecrets, textForOthers } from '@/common/redact';

export interface TelemetryEvent {
  /**
   * Random when the event is built. `toSentForm` carries the stored one over, so an event that is
   * sent again keeps its uid.
   */
  event_uid: string;
  event_name: string;
  occurred_at: string;
  /** The rate that let it through. */
  sample_rate?: number;
  feature_key?: string;
  task_uid?: string;
  /**
   * In the settle events of tasks, jobs and operations, the elapsed milliseconds.
   */
  value?: number;
  attrs?: Record<string, unknown>;
  /** Who was logged in then; empty when nobody was. Whoever sends it tells that once for a batch. */
  account_id?: string;
}

/**
 * These stand at the top level of an event; everything else that the table names goes into
 * `attrs`.
 */
type SpineField = 'feature_key' | 'task_uid' | 'value';

export interface TelemetryEventSpec {
  nameZh: string;
  /** The fields that an event must carry, and those that it may. */
  spine: readonly SpineField[];
  /**
   * Copied when present, while their absence doesn't refuse the event. A task adopted from an
   * earlier page has no feature key, and its `task.settle` still goes out.
   */
  spineOptional?: readonly SpineField[];
  /** The types describe; nothing checks them. */
  attrs: Record<string, 'str' | 'int' | 'bool'>;
}

/** All that the back end takes. */
export const telemetryEventSchema = {
  'task.start': {
    nameZh: '任务发起',
    spine: ['feature_key', 'task_uid'],
    attrs: {
      entry: 'str',
      mode: 'str',
      task_type: 'str',
      model_id: 'str',
      provider: 'str',
      ref_image_count: 'int',
      ref_video_count: 'int',
      ref_audio_count: 'int',
      job_uid: 'str',
      retry_of: 'str',
      attempt_no: 'int',
    },
  },
  'task.settle': {
    nameZh: '任务结算',
    spine: ['task_uid', 'value'],
    spineOptional: ['feature_key'],
    attrs: {
      status: 'str',
      error_code: 'str',
      error_text: 'str',
      generation_ref: 'str',
      job_uid: 'str',
      error_class: 'str',
      stage: 'str',
      waited_ms: 'int',
      partial_n: 'int',
    },
  },
  'panel.open': { nameZh: '面板打开', spine: ['feature_key'], attrs: { entry: 'str' } },
  'panel.close': { nameZh: '面板关闭', spine: ['feature_key', 'value'], attrs: {} },
  'job.start': {
    nameZh: '工作台作业发起',
    spine: ['feature_key'],
    attrs: { job_uid: 'str', entry: 'str', task_type: 'str' },
  },
  'job.settle': {
    nameZh: '工作台作业结算',
    spine: ['feature_key', 'value'],
    attrs: { job_uid: 'str', status: 'str', error_code: 'str' },
  },
  'op.settle': {
    nameZh: '本地操作结算',
    spine: ['feature_key', 'value'],
    attrs: { op: 'str', status: 'str', error_code: 'str' },
  },
  'plaza.list_load': {
    nameZh: '广场列表加载',
    spine: ['feature_key', 'value'],
    attrs: { module: 'str', page: 'int' },
  },
  'plaza.detail': { nameZh: '广场详情打开', spine: ['feature_key'], attrs: { item_kind: 'str' } },
  'plaza.use': { nameZh: '广场取用', spine: ['feature_key'], attrs: { kind: 'str', origin: 'str' } },
  'plaza.upload': {
    nameZh: '广场上传结算',
    spine: ['feature_key'],
    attrs: { status: 'str', error_code: 'str', kind: 'str' },
  },
  'app.launch': { nameZh: '应用启动', spine: [], attrs: { boot_ms: 'int', quality_tier: 'str' } },
  'app.gpu_mode': {
    nameZh: '启动 GPU 模式',
    spine: [],
    attrs: { gpu_skia: 'str', gpu_impl: 'str', sw_render: 'bool', gpu_crashes: 'int' },
  },
  'app.crash': {
    nameZh: '应用崩溃',
    spine: [],
    attrs: {
      kind: 'str',
      reason: 'str',
      exit_code: 'int',
      process_type: 'str',
      recovered: 'bool',
      app_uptime_ms: 'int',
      crash_age_ms: 'int',
      incident_uid: 'str',
    },
  },
  'app.freeze': {
    nameZh: '主线程卡顿',
    spine: ['value'],
    attrs: {
      view: 'str',
      node_count: 'int',
      rendered: 'int',
      sw_render: 'bool',
      js_heap_mb: 'int',
      video_playing: 'int',
      decode_active: 'int',
      mount_burst: 'int',
      quality_tier: 'str',
      freeze_count: 'int',
      incident_uid: 'str',
    },
  },
  'update.settle': {
    nameZh: '更新结算',
    spine: [],
    attrs: {
      status: 'str',
      to_version: 'str',
      running_version: 'str',
      pending_age_ms: 'int',
      reason: 'str',
      install_attempts: 'int',
    },
  },
  'error.solution_view': {
    nameZh: '错误方案查看',
    spine: [],
    spineOptional: ['feature_key'],
    attrs: { error_class: 'str', stage: 'str' },
  },
  'sync.fail': {
    nameZh: '三库同步失败',
    spine: ['feature_key'],
    attrs: { store: 'str', code: 'str', kind: 'str', platform: 'str', count: 'int' },
  },
  'telemetry.dropped': { nameZh: '遥测丢弃补报', spine: ['value'], attrs: { reason: 'str' } },
} satisfies Record<string, TelemetryEventSpec>;

/**
 * `satisfies` leaves the table its literal keys, so this is a union of the exact names and not
 * just `string`.
 */
export type TelemetryEventName = keyof typeof telemetryEventSchema;

/**
 * A map finds only the table's own names, whereas indexing the object with any string, such as
 * `toString`, could find an inherited member.
 */
const specs = new Map<string, TelemetryEventSpec>(Object.entries(telemetryEventSchema));

/** Texts in people's words. All others are ids and names of ours. */
const writtenAttrs = ['error_text', 'reason'];

function forOthers(field: string, value: unknown): unknown {
  if (typeof value !== 'string') return value;
  // The attribute's name alone decides, whatever the event: `reason` counts as written text in a
  // crash, an update and a drop report alike.
  return writtenAttrs.includes(field) ? textForOthers(value) : maskSecrets(value);
}

/** The event that flat fields make, or why they make none. */
export function buildEvent(
  name: string,
  fields: Record<string, unknown>,
): TelemetryEvent | 'unknown_event' | 'missing_spine' {
  const spec = specs.get(name);
  if (!spec) return 'unknown_event';
  // Loose equality catches both null and undefined, but lets 0 and an empty string count as
  // present, so a `value` of 0 ms is accepted.
  if (spec.spine.some(field => fields[field] == null)) return 'missing_spine';
  const pick = (names: readonly string[]) =>
    names.filter(field => fields[field] != null).map(field => [field, fields[field]] as const);
  // Goes through the schema's names, not the caller's fields: an unlisted field is dropped without
  // an error, so a new attribute must be added to the table first.
  const attrs = pick(Object.keys(spec.attrs)).map(([field, value]) => [field, forOthers(field, value)]);
  // Spreading `false` adds nothing, so an event without attributes has no `attrs` key at all.
  return {
    event_uid: crypto.randomUUID(),
    event_name: name,
    occurred_at: new Date().toISOString(),
    ...Object.fromEntries(pick([...spec.spine, ...(spec.spineOptional ?? [])])),
    ...(attrs.length > 0 && { attrs: Object.fromEntries(attrs) }),
  };
}

/** A stored event may be of another version: only what this one's schema names is sent. */
export function toSentForm({
  attrs,
  event_uid,
  occurred_at,
  sample_rate = 1,
  ...spine
}: TelemetryEvent): TelemetryEvent[] {
  // Flattens the stored event into the form that `buildEvent` takes. The spine comes last, so it
  // wins over an attribute of the same name. `account_id` is passed in too, but falls away because
  // no spec names it.
  const event = buildEvent(spine.event_name, { ...attrs, ...spine });
  // An event that this schema refuses gives an empty list, so a caller can flatten the results.
  // For the rest, the stored uid and time replace the fresh ones that `buildEvent` has just made.
  return typeof event === 'string' ? [] : [{ ...event, event_uid, occurred_at, sample_rate }];
}
