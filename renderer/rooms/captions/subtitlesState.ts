import type { SubtitlesPolicy } from '../../core/meetings';

/** Whether what is said in a meeting is written down, as its screens need to know it. */
export interface SubtitlesState {
  subtitulosPuestos: boolean;
  traduce: boolean;
  hayTexto: boolean;
  sePuedeCambiar: boolean;
  porQueNo?: 'noEresAdmin';
  seGuarda: boolean;
  diasQueVive: number;
}

export function toSubtitlesState(policy: SubtitlesPolicy): SubtitlesState {
  return {
    subtitulosPuestos: policy.subtitles,
    traduce: policy.translating,
    hayTexto: policy.subtitles || policy.translating,
    sePuedeCambiar: policy.can_change,
    porQueNo: policy.can_change ? undefined : 'noEresAdmin',
    seGuarda: policy.kept,
    diasQueVive: policy.kept_days,
  };
}

/** A translated meeting is to have subtitles, where that can be had. */
export async function autoEnableSubtitles({
  leer,
  encender,
}: {
  leer(): Promise<SubtitlesState | null>;
  encender(): Promise<boolean>;
}): Promise<'already-on' | 'turned-on' | 'server-refused' | 'cannot-change' | 'could-not-read'> {
  const state = await leer();
  if (!state) return 'could-not-read';
  if (state.subtitulosPuestos) return 'already-on';
  if (!state.sePuedeCambiar) return 'cannot-change';
  return (await encender()) ? 'turned-on' : 'server-refused';
}
