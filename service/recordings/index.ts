export { createRecordingJobs } from './jobs';
export { addRecordingRequests } from './requests';
