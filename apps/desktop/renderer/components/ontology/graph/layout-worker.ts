import { layoutPositions, type LayoutRequest } from './layout-positions'

/** A large graph takes seconds to settle; the page goes on meanwhile. */
onmessage = ({ data }: MessageEvent<LayoutRequest>) => postMessage(layoutPositions(data))
