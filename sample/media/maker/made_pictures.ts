import { FFmpegError, type FilterContext, FilterGraph } from "node-av";

/** A chain of filters that makes pictures from nothing; read them from `sink`, then free the graph. */
export function openPictures(filters: string[]): { graph: FilterGraph; sink: FilterContext } {
  const graph = new FilterGraph();
  graph.alloc();
  const end = "buffersink@end";
  FFmpegError.throwIfError(graph.parsePtr([...filters, end].join(",")), "read picture filters");
  FFmpegError.throwIfError(graph.configSync(), "join picture filters");
  const sink = graph.getFilter(end);
  if (!sink) throw new Error("the picture filters have no end");
  return { graph, sink };
}
