interface CallSuggestion {
  sugerirLlamada?: 'audio' | 'video';
  isGroup: boolean;
  hayContacto: boolean;
  yaSeAbrio: boolean;
}

/** The call that the way here asked for, once. */
export function suggestedCallKind(suggestion: CallSuggestion): 'audio' | 'video' | undefined {
  const { sugerirLlamada, isGroup, hayContacto, yaSeAbrio } = suggestion;
  return yaSeAbrio || isGroup || !hayContacto ? undefined : sugerirLlamada;
}
