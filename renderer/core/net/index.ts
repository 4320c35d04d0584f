export type { ApiResult, RequestOptions, RetryPolicy } from './apiResult';
