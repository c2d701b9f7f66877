import { call, push } from '../contract'

export const ONTOLOGY = {
  getOntologyStats: call('ontology:getStats'),
  listOntologyDomains: call('ontology:listDomains'),
  listOntologyConcepts: call('ontology:listConcepts'),
  getOntologyDomainOverview: call('ontology:getDomainOverview'),
  getOntologyGraph: call('ontology:getGraph'),
  initOntology: call('ontology:init'),
  buildOntology: call('ontology:build'),
  syncOntologyYaml: call('ontology:syncYaml'),
  listOntologyDbTables: call('ontology:listDbTables'),
  resolveOntologyWorkflow: call('ontology:resolveWorkflow'),
  runOntologyWorkflow: call('ontology:runWorkflow'),
  onOntologyBuildProgress: push('ontology:buildProgress'),
  onOntologyInitProgress: push('ontology:initProgress'),
  onOntologyWorkflowProgress: push('ontology:workflowProgress'),
  checkOntologyCompleteness: call('ontology:checkCompleteness'),
}
