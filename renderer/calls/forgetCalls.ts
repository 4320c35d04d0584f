import { groupCallStore } from './group/groupCallStore';
import { callStore } from './oneToOne/callStore';
import { translationBotService } from './oneToOne/translator';

/** No call of the person who leaves goes on, and nothing of it reaches the next one. */
export function forgetCalls(): void {
  callStore.getState().resetCall();
  groupCallStore.getState().resetGroupCall();
  translationBotService.clearAllCache();
}
