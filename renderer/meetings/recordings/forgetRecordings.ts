import { ActasJobsStore } from './actasJobsStore';
import { HiddenActas } from './hiddenActas';
import { MeetingRecorder } from './recorder';
import { RecordingUploader } from './upload';

/** The next person sees and hears nothing of them, and is not recorded into the file of another. */
export function forgetRecordings(): void {
  MeetingRecorder.olvidarTodo();
  RecordingUploader.olvidarTodo();
  ActasJobsStore.olvidarTodo();
  HiddenActas.olvidarTodo();
}
